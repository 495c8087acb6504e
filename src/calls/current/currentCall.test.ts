/*
 * Runs the one current call against a fake server answer and a fake clock. `start` wires up a list
 * with a single chat and starts the poll, whose first request goes out after 1500 ms; the tests
 * then move the clock, change what `active` answers and read `current.state`. The poll runs only
 * while no call is current, so closing a call makes it ask again. Unsent hang-ups live in a map of
 * their module and outlast a test, so a test that leaves one must also see it gone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { createStore } from '#/base/store';
import type { IncomingMessage } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';
import type { ActiveCall } from '#/net/records';
import { callRecord, refusal } from '#test/fakeCalls';
import { createCurrentCall } from './currentCall';
import { repeatHangUps, sendHangUp } from './hangUps';
import { createMessageSound } from './messageSound';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const chat = { id: 'c1', name: 'You', type: 'private', live: true, memberIds: ['you'] } as ChatRow;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * By default the server knows of no call. With streaming on, an idle poll waits well over ten
 * seconds between requests, so a test that wants an earlier one must use `kick`.
 */
function start(answer: ActiveCall = {}, openCallId?: string, isLocked = () => false) {
  const active = vi.fn(async () => answer);
  const chats = createStore([chat]);
  const current = createCurrentCall({
    ...{ api: { active }, userId: 'me', chats, signal: new AbortController().signal },
    isStreaming: () => true,
    openCallId,
    isLocked,
  });
  current.start();
  return { current, active, chats };
}

test.each([
  ['k1', true],
  ['another', undefined],
  [undefined, undefined],
])('a running call resumes if this device was in it (%s), once unlocked', async (id, resume) => {
  let isLocked = true;
  const { current } = start({ call: callRecord() }, id, () => isLocked);
  // The poll finds the call several times in this minute. None of those answers may rejoin it or
  // use up `openCallId`, which the unlock below still needs.
  await pass(60_000);
  expect(current.state.get()).toBeUndefined();
  isLocked = false;
  current.kick();
  await pass(1500);
  // A call that the poll made current has `resume` set to true or false, so undefined means that
  // no call is shown.
  expect(current.state.get()?.request.resume).toBe(resume);
  current.close();
  // The first answer after the unlock cleared `openCallId`, so the same call is not rejoined once
  // it was closed.
  await pass(60_000);
  expect(current.state.get()).toBeUndefined();
});

test.each([
  ['refusing a call', false, 'invited', 0, 3, undefined],
  ['refusing a group call', true, 'invited', 0, 3, undefined],
  ['refusing a group call that rings again', true, 'invited', 90_000, 1, 'k1'],
  ['leaving a group call', true, 'accepted', 0, 3, undefined],
  ['leaving a group call that rings again', true, 'invited', 0, 1, 'k1'],
] as const)('%s offline is sent when the server answers', async (...row) => {
  const [action, group, state, offlineMs, sent, shown] = row;
  const send = vi.fn(async () => callRecord({ status: 'ended' }));
  send.mockRejectedValueOnce(new NetworkError()).mockRejectedValueOnce(refusal(503));
  const isRefusal = action.startsWith('refusing');
  await expect(sendHangUp('k1', send, { isRefusal })).rejects.toThrow();
  // A refusal hides a group call for less than 90 000 ms. After exactly that long the call counts
  // as ringing anew.
  await pass(offlineMs);
  const participants = [{ id: 'me', state, identity: '' }];
  const status = group ? 'accepted' : 'ringing';
  const { current } = start({ call: callRecord({ group, status, role: 'callee', participants }) });
  // Three sends are the first try, one at the poll after 1500 ms and one at the next poll. An
  // urgent hang-up keeps the delay at 3000 ms give or take 15%, so that poll comes between 4050
  // and 4950 ms.
  await pass(5000);
  expect([send.mock.calls.length, current.state.get()?.request.callId]).toEqual([sent, shown]);
  // Rows with a single send still have the 503 ahead of them, so it takes two repeats to reach the
  // answer that clears the hang-up.
  for (let repeats = 0; repeats < 2; repeats++) await repeatHangUps();
});

test('a group call rings anew after a refusal whose answer got lost', async () => {
  const refuse = vi.fn().mockRejectedValue(new NetworkError());
  await expect(sendHangUp('k1', refuse, { isRefusal: true })).rejects.toThrow();
  const { current, active } = start();
  // The empty answer at 1500 ms drops the unsent refusal. Otherwise, being younger than 90 s, it
  // would hide the new ring and be sent again.
  await pass(5000);
  const participants = [{ id: 'me', state: 'invited', identity: '' } as const];
  const call = callRecord({ group: true, status: 'accepted', role: 'callee', participants });
  active.mockResolvedValue({ call });
  current.kick();
  await pass(300);
  expect([current.state.get()?.request.callId, refuse.mock.calls.length]).toEqual(['k1', 1]);
});

test('a call keeps its chat when the row goes, and a call without one gets a stand-in', async () => {
  const { current, active, chats } = start({
    call: callRecord({ status: 'ringing', role: 'callee' }),
  });
  await pass(1500);
  chats.set([]);
  expect(current.state.get()).toMatchObject({ chat, request: { dir: 'in', callId: 'k1' } });
  active.mockResolvedValue({
    call: callRecord({ status: 'ringing', role: 'callee', group: true }),
  });
  current.close();
  await pass(1500);
  // No listed chat is left to match, so the id is made of `grp-` and up to eight characters of the
  // call id.
  expect(current.state.get()?.chat).toMatchObject({
    id: 'grp-k1',
    name: 'Group call',
    memberIds: ['you'],
  });
});

test('an answer that arrives after the user placed a call is dropped', async () => {
  const { current, active } = start();
  const call = callRecord({ status: 'ringing', role: 'callee' });
  // The request leaves at 1500 ms and is answered at 2500 ms. The call placed in between aborts
  // the poll's signal, which this fake ignores, so the poll itself has to drop the late answer.
  active.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 1000, { call })));
  await pass(1500);
  // The second request returns at once while the first still asks for permissions, so voice wins.
  await Promise.all([current.startCall('c1', 'voice'), current.startCall('c1', 'video')]);
  await pass(1000);
  expect(current.state.get()?.request).toMatchObject({
    dir: 'out',
    mode: 'voice',
    calleeIds: ['you'],
  });
});

test('a signal makes the poll ask at once, but not before the server allows it', async () => {
  const { current, active } = start();
  active.mockRejectedValueOnce(refusal(429));
  await pass(1500);
  current.kick();
  // The kick alone would ask after 300 ms, but the 429 holds the loop for 5000 ms.
  await pass(4999);
  expect(active).toHaveBeenCalledTimes(1);
  await pass(1);
  current.kick();
  await pass(300);
  expect(active).toHaveBeenCalledTimes(3);
});

test.each([
  ['group', false, 'Hi', 1],
  ['group', true, 'Hi', 0],
  ['group', true, 'Hi @Ani', 1],
  ['direct', true, 'Hi @Ani', 0],
])(
  'two messages in a %s chat (muted: %s) saying "%s" sound %d times',
  (kind, muted, body, sounds) => {
    const play = vi.fn();
    const onIncoming = createMessageSound({ userId: 'me', isAudible: () => true, play });
    const conversation = { kind, muted, members: [{ userId: 'me', name: 'Ani' }] };
    const news = { chatId: 'c1', conversation, message: { body } } as IncomingMessage;
    // The clock stands still between the two messages, so the second falls into the 1500 ms gap
    // and one sound is the most that a row can expect.
    onIncoming(news);
    onIncoming(news);
    expect(play).toHaveBeenCalledTimes(sounds);
  },
);

/*
 * Tests calls between three people through the service's requests. Before each test a new service
 * is made, the three sign in, and Ani puts them in a group chat, because people without a shared
 * chat can't call each other. Ani places most calls through a helper that returns the call's path,
 * and the tests add the action to that path. Moving the clock forward sets off the time-outs for
 * ringing and for missing media. The last test also joins the media room and reads its event
 * stream.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freezeDate } from '#test/freezeDate';
import { createService, type Service } from '../handler';
import { type Json, signIn, type TestClient } from '../testClient';

let service: Service;
let ani: TestClient;
let budi: TestClient;
let citra: TestClient;
let groupId: string;

beforeEach(async () => {
  freezeDate();
  service = createService();
  ani = await signIn(service, { name: 'Ani' });
  budi = await signIn(service, { name: 'Budi' });
  citra = await signIn(service, { name: 'Citra' });
  const group = { kind: 'group', title: 'Trio', memberIds: [budi.id, citra.id] };
  groupId = (await ani.get('POST /v1/conversations', group)).id;
});
afterEach(() => service.close());

/**
 * Returns a path instead of an id, so two results are equal exactly when they are the same call.
 * The argument overrides the defaults.
 */
async function place(more: object = {}): Promise<string> {
  const body = { calleeIds: [budi.id], mode: 'voice', p2p: true, ...more };
  return `/v1/calls/${(await ani.get('POST /v1/calls', body)).id}`;
}
const placeGroup = () => place({ calleeIds: [budi.id, citra.id], conversationId: groupId });
const lastEntry = async (who: TestClient) => (await who.get('GET /v1/calls/history')).calls[0];
/**
 * Gives undefined when the request is accepted.
 */
const refusal = async (who: TestClient, address: string, body?: object) =>
  (await who.ask(address, body)).body.error?.code;
const wait = (seconds: number) => service.clock.advance(seconds * 1000);

// Each row holds the final status, what happens, and the outcomes for caller and callee. In the
// last row the call is accepted but no media is reported, so it times out and counts as failed for
// both.
test.each<[string, (call: string) => Promise<unknown>, string, string]>([
  ['declined', (call) => budi.get(`POST ${call}/decline`), 'declined', 'declined'],
  ['missed', () => wait(45), 'no_answer', 'missed'],
  ['cancelled', (call) => ani.get(`POST ${call}/end`), 'cancelled', 'missed'],
  ['ended', (call) => budi.get(`POST ${call}/accept`).then(() => wait(60)), 'failed', 'failed'],
])('a call that is %s is logged on both sides', async (status, happen, caller, callee) => {
  const call = await place();
  await happen(call);
  expect((await ani.get(`GET ${call}`)).status).toBe(status);
  expect(await lastEntry(ani)).toMatchObject({ outcome: caller, dir: 'out' });
  expect(await lastEntry(budi)).toMatchObject({ outcome: callee, peers: [{ name: 'Ani' }] });
  expect(await budi.get('GET /v1/calls/active')).toEqual({});
});

test('a direct call relays signals to the other end and ends when the pings stop', async () => {
  const call = await place({ requestId: 'once' });
  // Sending the same requestId again returns the first call instead of being refused as busy.
  expect(await place({ requestId: 'once' })).toBe(call);
  // Budi's own question is what marks the call as delivered.
  expect((await budi.get('GET /v1/calls/active')).call).toMatchObject({ delivered: true });
  await budi.get(`POST ${call}/accept`, { p2p: true });
  await ani.get(`POST ${call}/signal`, { kind: 'offer', data: 1 });
  await budi.get(`POST ${call}/signal`, { kind: 'answer', data: 2 });
  await ani.get(`POST ${call}/signal`, { kind: 'ice-done' });
  // The three signals are numbered 1 to 3. Budi asks for those after 1 and gets only 3, since 2 is
  // his own.
  expect(await budi.get(`GET ${call}/signals?after=1`)).toEqual({
    signals: [{ seq: 3, kind: 'ice-done' }],
    transport: 'p2p',
  });
  expect(await refusal(citra, `GET ${call}/signals`)).toBe('not_found');

  // One ping from each shows that media was connected. The 45 seconds of silence after it end the
  // call.
  for (const who of [ani, budi]) await who.get(`POST ${call}/ping`);
  await wait(45);
  expect(await ani.get(`GET ${call}`)).toMatchObject({ endReason: 'media_timeout' });
  // Answered and not failed, because media had been there. The clock stood still between accepting
  // and pinging, so the duration is the full wait.
  expect(await lastEntry(ani)).toMatchObject({ outcome: 'answered', durationSec: 45 });
  expect((await ani.get(`GET ${call}/signals`)).transport).toBe('ended');
  expect((await ani.ask(`POST ${call}/ping`)).status).toBe(409);
});

test('busy, blocking and unrelated people cannot be called', async () => {
  const stranger = await signIn(service);
  const toBudi = { calleeIds: [budi.id], mode: 'voice' };
  await place();
  expect(await refusal(citra, 'POST /v1/calls', toBudi)).toBe('busy');
  // Budi is busy at this moment too, but a stranger is refused for lack of permission first and
  // doesn't learn that.
  expect(await refusal(stranger, 'POST /v1/calls', toBudi)).toBe('forbidden');
  await budi.get(`PUT /v1/me/blocks/${citra.id}`);
  expect(await refusal(citra, 'POST /v1/calls', toBudi)).toBe('forbidden');
});

test('inviting makes a group call, which lasts while two are in it or somebody rings', async () => {
  const call = await place();
  await budi.get(`POST ${call}/accept`, { p2p: true });
  const grown = await budi.get(`POST ${call}/invite`, { userId: citra.id });
  expect(grown).toMatchObject({ group: true, transport: 'sfu' });
  expect(await refusal(ani, `POST ${call}/invite`, { userId: citra.id })).toBe('already_in_call');
  // Ani is still in the call and Citra is still ringing, so it goes on. When Citra declines, Ani
  // is alone and it ends.
  expect((await budi.get(`POST ${call}/end`)).status).toBe('accepted');
  expect((await citra.get(`POST ${call}/decline`)).status).toBe('ended');
});

async function joinRoom(access: Json) {
  const init = { method: 'POST', body: JSON.stringify({ token: access.token }) };
  const response = await service.handle(new Request(`http://localhost${access.url}`, init));
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader();
  // Each read is expected to bring exactly one whole JSON message.
  return { status: response.status, next: async () => JSON.parse((await reader.read()).value!) };
}

test('the room admits a token once and keeps one seat for each person', async () => {
  const call = await placeGroup();
  await budi.get(`POST ${call}/accept`);
  // Citra is still being rung, and only people who have accepted get a token.
  expect(await refusal(citra, `POST ${call}/token`)).toBe('not_accepted');
  const access = await ani.get(`POST ${call}/token`);
  const first = await joinRoom(access);
  const { identity } = await first.next();
  expect((await joinRoom(access)).status).toBe(403);
  // Resuming doesn't push out a seat that is in use. A plain new token does, as the closed message
  // further down shows.
  expect(await refusal(ani, `POST ${call}/token?resume=1`)).toBe('held_elsewhere');

  const other = await joinRoom(await budi.get(`POST ${call}/token`));
  expect((await other.next()).others).toMatchObject([{ identity }]);
  expect((await first.next()).type).toBe('joined');
  await joinRoom(await ani.get(`POST ${call}/token`));
  expect(await first.next()).toEqual({ type: 'closed', reason: 'sameIdentity' });

  // Both stay connected, so no media time-out ends the call, while the ringing for Citra runs out.
  await wait(120);
  expect((await ani.get(`GET ${call}`)).status).toBe('accepted');
  // With Budi's connection cut and not restored, he is dropped, and Ani alone can't keep the call
  // going.
  await service.control('/room', { user: budi.id, do: 'cut' });
  await wait(60);
  expect((await ani.get(`GET ${call}`)).status).toBe('ended');
});

/*
 * Pins down what a message becomes when it is forwarded, which chats may receive it, and how
 * content shared into the app is split into text, media and files. Those functions get plain
 * values and their results are compared directly. The away gate and the hold keep state between
 * calls, so the steps in their tests depend on running in the given order.
 */
import { expect, test, vi } from 'vitest';
import { createAwayGate, endScreenWait } from './chats/awayGate';
import { createHold } from './chats/hold';
import { draftWithShared, incomingShare } from './files/incomingShare';
import { forwardPlan, forwardTargets, forwardType } from './messages/forwarding';
import type { ChatRow, MessageRow } from './records';

/**
 * The cast hides the missing fields. A kind given in `more` leaves the text 'hi' in place, so the
 * audio, poll and system cases below show that text alone does not make a message forwardable.
 */
const message = (more: Partial<MessageRow>) =>
  ({ kind: 'text', text: 'hi', ...more }) as MessageRow;

test.each<[Partial<MessageRow>, unknown]>([
  [{}, { kind: 'text', text: 'hi' }],
  [
    { kind: 'sticker', text: '\u0001qm-sticker:{}' },
    { kind: 'text', text: '\u0001qm-sticker:{}' },
  ],
  [
    { kind: 'image', mediaId: 'f', text: ' ' },
    { kind: 'media', mediaId: 'f', name: '', caption: '' },
  ],
  [{ kind: 'audio' }, undefined],
  [{ text: ' \n' }, undefined],
  [{ deleted: true }, undefined],
  [{ locked: true }, undefined],
  [{ op: true }, undefined],
  [{ kind: 'poll' }, undefined],
  [{ kind: 'system' }, undefined],
])('%j forwards as %j', (given, plan) => {
  expect(forwardPlan(message(given))).toEqual(plan);
});

test('only chats that the user may write in receive a forward', () => {
  const chats = [
    { id: 'private', type: 'private' },
    { id: 'group', type: 'group' },
    { id: 'own channel', type: 'channel', admins: ['me'] },
    { id: 'channel', type: 'channel', admins: ['u1'] },
    { id: 'space', type: 'space' },
    { id: 'blocked', type: 'private', blocked: true },
    { id: 'removed', type: 'group', removed: true },
  ] as ChatRow[];
  const ids = forwardTargets(chats).map(({ id }) => id);
  expect(ids).toEqual(['private', 'group', 'own channel']);
});

// Case is ignored and the last extension decides, so 'a.tar.jpg' is a JPEG; a bare 'png' counts as
// an extension too.
test.each([
  ['A.PDF', undefined, 'application/pdf'],
  ['a.tar.jpg', undefined, 'image/jpeg'],
  ['png', undefined, 'image/png'],
  ['a.xyz', 'text/x', 'text/x'],
  ['a', '', 'application/octet-stream'],
])('%s is sent as a file of type %s or %s', (name, fallback, type) => {
  expect(forwardType(name, fallback)).toBe(type);
});

test('shared content is sorted', () => {
  const file = (path: string, mimeType?: string) => ({ path, mimeType });
  const share = incomingShare(
    {
      text: ' look ',
      webUrl: 'https://a.id',
      files: [
        file('/tmp/a.JPG', 'IMAGE/JPEG'),
        file('content://b', 'image/svg+xml'),
        { ...file('/tmp/c'), fileName: ' c.txt ', size: 3 },
        { mimeType: 'image/png' },
      ],
    },
    10,
  );
  expect(share?.text).toBe('look\nhttps://a.id');
  // The type is lowercased and a bare path gets the file scheme. The fourth entry has no path and
  // appears in neither list.
  expect(share?.media).toEqual([
    { uri: 'file:///tmp/a.JPG', name: 'a.JPG', type: 'image/jpeg', size: 0, width: 0, height: 0 },
  ]);
  // An SVG counts as a file despite its image type. The name is the last part of the path unless
  // one is given, which is trimmed.
  expect(share?.files.map(({ uri, name, type, size }) => [uri, name, type, size])).toEqual([
    ['content://b', 'b', 'image/svg+xml', 0],
    ['file:///tmp/c', 'c.txt', 'application/octet-stream', 3],
  ]);
  expect(incomingShare({ files: Array(12).fill(file('/a', 'video/mp4')) }, 10)?.media).toHaveLength(
    10,
  );
  expect(incomingShare({ text: 'see https://a.id', webUrl: 'https://a.id' }, 1)?.text).toBe(
    'see https://a.id',
  );
  expect(incomingShare({ text: ' ', files: [{}] }, 1)).toBeUndefined();
  expect(incomingShare(null, 1)).toBeUndefined();
});

test('shared text goes below what was written', () => {
  // White space at the end of the draft goes before the line break is added, but stays when
  // nothing is shared.
  expect(draftWithShared('a \n\n', 'b')).toBe('a\nb');
  expect(draftWithShared(' ', 'b')).toBe('b');
  expect(draftWithShared('a ', '')).toBe('a ');
});

test('live work rests once in the background, but never during a call', () => {
  const live = { pause: vi.fn(), resume: vi.fn() };
  const gate = createAwayGate(live);
  const calls = () => [live.pause.mock.calls.length, live.resume.mock.calls.length];
  const steps = [
    ['background', false, 1, 0],
    ['background', false, 1, 0],
    ['active', false, 1, 0],
    ['background', true, 1, 0],
    ['inactive', false, 1, 0],
    ['background', false, 2, 0],
    ['background', true, 2, 1],
    ['active', true, 2, 1],
  ] as const;
  // The counts are running totals over one gate. Coming back with 'active' resumes nothing here;
  // the only resume comes in the seventh step, when a call begins while the work is paused.
  for (const [state, isInCall, pauses, resumes] of steps) {
    gate.update(state, isInCall);
    expect(calls()).toEqual([pauses, resumes]);
  }
  expect([endScreenWait('background'), endScreenWait('inactive')]).toEqual([0, 5000]);
});

test('one release lets everybody go on', async () => {
  const hold = createHold();
  hold.release();
  expect(hold.wait()).toBeUndefined();
  hold.hold();
  const waiting = hold.wait();
  // A second hold neither nests nor replaces the promise, so the single release below settles
  // both.
  hold.hold();
  expect(hold.wait()).toBe(waiting);
  hold.release();
  await waiting;
  expect(hold.wait()).toBeUndefined();
});

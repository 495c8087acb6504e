/*
 * Checks that a chat once seen encrypted is kept so by its pin, the sequence number above which
 * plain messages are locked. `apply` learns pins from a list of chats, and `receive` lowers them
 * by the sealed messages that arrive. What `createPins` returns remembers its findings between
 * calls, so the order of calls within a test matters. The store is a map behind spies, which can
 * make a single read fail.
 */
import { expect, test, vi } from 'vitest';
import type { Conversation, KeptMessage } from '#/model/records';
import { createPins, fromServer, readPin } from './pins';
import type { LocalStore } from './types';

const message = (seq: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  seq,
  senderId: 'u2',
  kind: 'text',
  body: 'plain',
  createdAt: '2025-01-31T08:00:00.000Z',
  ...more,
});
const chat = (id: string, lastSeq: number, e2ee?: boolean) =>
  ({ id, lastSeq, e2ee, last: message(lastSeq) }) as Conversation;

function createStore(entries: Record<string, string> = {}) {
  const meta = new Map(Object.entries(entries));
  return {
    meta,
    getMeta: vi.fn(async (key: string) => meta.get(key) ?? null),
    setMeta: vi.fn(async (key: string, value: string) => void meta.set(key, value)),
  };
}
const asStore = (store: ReturnType<typeof createStore>) => store as unknown as LocalStore;

test('a chat once seen encrypted stays so, and later plain messages are locked', async () => {
  const store = createStore();
  const pins = createPins();
  const seen = [chat('c1', 40, true), chat('c2', 5)];
  const first = await pins.apply(asStore(store), seen);
  expect(store.meta.get('e2ee-pin:c1')).toBe('40');
  // A chat without a pin comes back as the same object, and the same list gives the cached result.
  expect(first[1]).toBe(seen[1]);
  expect(await pins.apply(asStore(store), seen)).toBe(first);

  const [pinned] = await pins.apply(asStore(store), [chat('c1', 41, false), chat('c2', 6)]);
  expect(pinned).toMatchObject({ e2ee: true, e2eeSince: 40 });
  expect(pinned!.last).toMatchObject({ body: '', enc: true, sealedErr: 'unsealed' });
  // One read for each chat, both in the first call: after it, one chat is pinned and the other is
  // known to have no pin.
  expect(store.getMeta).toHaveBeenCalledTimes(2);

  // These pass a pin of 40: a message at the pin itself, an encrypted one, a system message and a
  // deleted one.
  const shown = [
    message(40),
    message(42, { enc: true }),
    message(43, { kind: 'system' }),
    message(44, { deleted: true }),
  ];
  const media = { id: 'f', mime: 'x', name: 'x', size: 1 };
  const fromOutside = [...shown, message(45, { media, secure: true })];
  const { id, conversationId, senderId, createdAt } = message(45);
  const place = { id, conversationId, seq: 45, senderId, createdAt };
  expect(fromServer(pinned, fromOutside)).toEqual([
    ...shown,
    { ...place, kind: 'text', body: '', enc: true, sealedErr: 'unsealed' },
  ]);
  expect(fromServer(seen[0], fromOutside)).toBe(fromOutside);
  const forged = message(46, { enc: true, reactions: { '👍': ['u1'] } });
  expect(fromServer(pinned, [forged])).toEqual([message(46, { enc: true })]);
});

test('a pin that could not be read is read again, and the older one wins', async () => {
  const store = createStore({ 'e2ee-pin:c1': '7' });
  const pins = createPins();
  const chats = [chat('c1', 40, true)];
  // Without a store the pin is held in memory and the result is not cached, so the same list is
  // checked again below.
  expect((await pins.apply(null, chats))[0]!.e2eeSince).toBe(40);
  store.getMeta.mockRejectedValueOnce(new Error('closed'));
  expect((await pins.apply(asStore(store), chats))[0]!.e2eeSince).toBe(40);
  // A write at this point could replace the stored 7, which has not been read yet, with 40.
  expect(store.setMeta).not.toHaveBeenCalled();
  expect((await pins.apply(asStore(store), chats))[0]!.e2eeSince).toBe(7);
});

test('a pin never lies above a sealed message, whatever last sequence number was reported', async () => {
  const store = createStore({ 'e2ee-pin:c1': '900' });
  const pins = createPins();
  const sealed = (seq: number) => message(seq, { enc: true });
  const listed = (id: string, last: KeptMessage) => ({ ...chat(id, 1000, true), last });
  const chats = [listed('c1', sealed(40)), listed('c2', message(5))];
  // The sealed message 40 pulls down the stored 900. `c2` shows no sealed message yet, so the
  // reported 1000 is taken.
  expect((await pins.apply(asStore(store), chats)).map((one) => one.e2eeSince)).toEqual([40, 1000]);
  // Sealed message 7 lowers the pin to 7, so the plain message 8 is locked. Under the pin of 1000
  // it would have passed as older than the encryption.
  const received = await pins.receive(asStore(store), chats[1]!, [sealed(7), message(8)]);
  expect(received.map(({ sealedErr }) => sealedErr)).toEqual([undefined, 'unsealed']);
  expect((await pins.apply(asStore(store), chats))[1]!.e2eeSince).toBe(7);
  expect([...store.meta.values()]).toEqual(['40', '7']);
});

test('a plain chat may be encrypted as long as its pin cannot be read', async () => {
  const store = createStore({ 'e2ee-pin:c1': '7' });
  const pins = createPins();
  const chats = [chat('c1', 40), chat('c2', 5)];
  const mayBeEncrypted = () => chats.map(pins.mayBeEncrypted);
  // The pin of `c1` is read first, so the failure falls on that chat.
  store.getMeta.mockRejectedValueOnce(new Error('closed'));
  expect(await pins.apply(asStore(store), chats)).toBe(chats);
  expect(mayBeEncrypted()).toEqual([true, false]);
  const [pinned] = await pins.apply(asStore(store), chats);
  // A record from before the pin was read still says that the chat is plain.
  expect([...mayBeEncrypted(), pins.mayBeEncrypted(pinned!)]).toEqual([true, false, false]);
});

test('a pin that could not be written beside a failed read is written later', async () => {
  const store = createStore();
  const pins = createPins();
  store.getMeta.mockRejectedValueOnce(new Error('closed'));
  await pins.apply(asStore(store), [chat('c1', 5), chat('c2', 40, true)]);
  await pins.apply(asStore(store), [chat('c2', 50, false)]);
  // The failed read of `c1` kept the pin of `c2` from being written. The next call writes the
  // remembered 40, not the newly reported 50.
  expect(store.meta.get('e2ee-pin:c2')).toBe('40');
});

// 0 is a valid pin and has to be told apart from undefined. The last text is all digits, but its
// number is beyond the safe integers.
test.each([
  ['7', 7],
  ['0', 0],
  ['', undefined],
  ['-7', undefined],
  ['seven', undefined],
  ['99999999999999999999', undefined],
])('the stored pin %j', async (text, pin) => {
  expect(await readPin(asStore(createStore({ 'e2ee-pin:c1': text })), 'c1')).toBe(pin);
});

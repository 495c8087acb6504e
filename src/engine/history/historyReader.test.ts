/*
 * Runs the page reader on a local store and a fake server with up to 100 messages, and compares
 * the sequence numbers or stored rows that result. Most tests walk back from the newest message,
 * using the start of one page as the cursor for the next. The later ones look at the store
 * instead, because a read also writes the server's deletions into it. The tests open stores under
 * different names, so they don't see one another's rows.
 */
import { expect, test, vi } from 'vitest';
import { clearedThroughKey } from '#/engine/device/checkpoints';
import { removeOnDevice } from '#/engine/device/goneHere';
import type { Conversation, KeptMessage, ServerMessage } from '#/model/records';
import type { ChatApi } from '#/net/types';
import { openLocalStore } from '#/store/openLocalStore';
import { createPageReader } from './historyReader';

const SIZE = 10;
const chat = { id: 'c1', kind: 'group', members: [], lastSeq: 100 } as unknown as Conversation;

/**
 * The id and the body follow from the sequence number, so a stored and a served message with the
 * same number also match by id.
 */
const message = (seq: number): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  senderId: 'u1',
  kind: 'text',
  body: `${seq}`,
  createdAt: new Date(seq).toISOString(),
  seq,
});

/** A server that has every `step`th of 100 messages. */
function serverWith(step: number) {
  const all = Array.from({ length: 100 / step }, (_, at) => message((at + 1) * step));
  // As the reader expects, 0 starts at the newest message and the cursor itself is excluded. With
  // a step of 5, a cursor of 50 and a limit of 10, it returns 5 to 45. These nine are fewer than
  // the limit, which tells the reader that nothing older exists.
  const messages = async (_: string, before = 0, limit = 50): Promise<ServerMessage[]> =>
    all.filter(({ seq }) => before === 0 || seq < before).slice(-limit);
  return { messages } as unknown as ChatApi;
}

async function readAll(read: ReturnType<typeof createPageReader>) {
  const pages: number[][] = [];
  for (let before = 0; ; ) {
    const { messages, end } = await read(before);
    pages.unshift(messages.map(({ seq }) => seq));
    if (end) return pages;
    // A page that isn't the last one is full, so it has a first message.
    before = messages[0]!.seq;
  }
}

const numbers = (count: number) => Array.from({ length: count }, (_, at) => at + 1);

test('locally removed messages neither end the history nor leave a gap in it', async () => {
  const store = openLocalStore('reader', 'gone');
  // Messages 61 to 85 are more than two reads in a row. The second page starts below 90 and has to
  // pass 70 to 79, where nothing is left, before it is full.
  const gone = [...numbers(25).map((at) => 60 + at), 100];
  for (const seq of gone) await removeOnDevice(store, 'c1', `m${seq}`);
  const read = createPageReader({ api: serverWith(1), store, chat, size: SIZE });
  const pages = await readAll(read);
  expect(pages.flat()).toEqual(numbers(100).filter((seq) => !gone.includes(seq)));
  // Only the oldest page may be short.
  expect(pages.slice(1).every((page) => page.length === SIZE)).toBe(true);
});

test('messages that only the device has are merged with those of the server', async () => {
  const store = openLocalStore('reader', 'both');
  await store.put('c1', numbers(100).map(message));
  const read = createPageReader({ api: serverWith(5), store, chat, size: SIZE });
  expect((await readAll(read)).flat()).toEqual(numbers(100));
  const { messages } = await read(0);
  // The newest page is 91 to 100, of which the server has just 95 and 100.
  expect(messages.map(({ onlyHere }) => onlyHere === true)).toEqual(
    messages.map(({ seq }) => seq % 5 !== 0),
  );
});

test('locally cleared messages stay hidden after a switch back to server storage', async () => {
  const store = openLocalStore('reader', 'cleared');
  await store.setMeta(clearedThroughKey('c1'), '93');
  const read = createPageReader({ api: serverWith(1), store, chat, size: SIZE });
  const { messages, end } = await read(0);
  // The server's read reaches down to 91, but 91 to 93 are hidden. Nothing in the store lies
  // below, so the history ends after this one read.
  expect([messages.map(({ seq }) => seq), end]).toEqual([[94, 95, 96, 97, 98, 99, 100], true]);
});

test('what a backup has brought back below the clear mark shows, and nothing else there', async () => {
  const store = openLocalStore('reader', 'restored');
  await store.setMeta(clearedThroughKey('c1'), '93');
  // The first read yields 94 to 100 and sets the cursor to 36, just above the newest restored
  // message. The second read adds 26 to 35, so the page is 33 to 35 and 94 to 100.
  await store.put('c1', numbers(35).map(message));
  const api = serverWith(1);
  const messages = vi.spyOn(api, 'messages');
  const read = createPageReader({ api, store, chat, size: SIZE });
  const pages = await readAll(read);
  expect(pages.flat()).toEqual([...numbers(35), 94, 95, 96, 97, 98, 99, 100]);
  expect(pages.slice(1).every((page) => page.length === SIZE)).toBe(true);
  // The 58 messages that stay hidden are not read through.
  expect(messages.mock.calls.length).toBeLessThan(8);
  // This page includes 33 to 35, which the server has too, so its copies replace the marked ones.
  expect((await read(0)).messages.filter(({ onlyHere }) => onlyHere)).toEqual([]);
});

// With a mark of 100, the stored copy counts as restored from a backup, and the deletion has to
// reach it as well.
test.each(['0', '100'])("the server's deletion reaches the copy stored above %s", async (mark) => {
  const store = openLocalStore('reader', `deleted${mark}`);
  await store.setMeta(clearedThroughKey('c1'), mark);
  await store.put('c1', [message(100)]);
  const deleted = { ...message(100), body: '', deleted: true };
  const api = { messages: async () => [deleted] } as unknown as ChatApi;
  await createPageReader({ api, store, chat, size: SIZE })(0);
  expect(await store.list('c1')).toMatchObject([{ id: 'm100', deleted: true, body: '' }]);
});

test('a message that is cleared while its deletion is read does not come back', async () => {
  const store = openLocalStore('reader', 'clearedMeanwhile');
  await store.put('c1', [message(100)]);
  // The chat is cleared while the request is under way. The reader lists the store after the
  // answer and finds no copy to replace. A list taken together with the request could still
  // contain the message, and the deleted form would be written back.
  const messages = async () => {
    await store.list('c1');
    await store.clear('c1');
    return [{ ...message(100), body: '', deleted: true }];
  };
  const api = { messages } as unknown as ChatApi;
  await createPageReader({ api, store, chat, size: SIZE })(0);
  expect(await store.list('c1')).toEqual([]);
});

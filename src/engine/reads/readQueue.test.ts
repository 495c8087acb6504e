/*
 * Runs the read queue on an in-memory store and compares the marks it holds with what it has
 * written. A second queue on the same store stands for a restart, as it knows the earlier marks
 * only through load(). The last two tests need no store: they check how marks are split against
 * the server's list and how chats are shown as read.
 */
import { expect, test } from 'vitest';
import type { Conversation } from '#/model/records';
import { memoryMeta } from '#test/memoryMeta';
import { createReadQueue, readsDue, readTarget, withPendingReads } from './readQueue';

const KEY = 'pendingReads';
/**
 * mark() and settle() start the write in the background and return no promise, so a short real
 * delay lets it finish.
 */
const written = () => new Promise((resolve) => setTimeout(resolve, 5));

test('marks only rise, and come back after a restart until they are settled', async () => {
  const store = memoryMeta();
  const queue = createReadQueue(store);
  queue.mark('c1', 10);
  queue.mark('c1', 8);
  queue.mark('c2', 3);
  await written();
  expect([store.json(KEY), store.writes]).toEqual([{ c1: 10, c2: 3 }, 1]);

  const next = createReadQueue(store);
  await next.load();
  expect([...next.pending()]).toEqual([
    ['c1', 10],
    ['c2', 3],
  ]);
  next.settle('c1', 9);
  next.settle('c2', 3);
  await written();
  expect(store.json(KEY)).toEqual({ c1: 10 });
  // Settling at 12 removes the pending 10, so the lower mark 11 is accepted again. Both end up in
  // one change, { settled: 12, mark: 11 }, which first drops the stored 10 and then raises the
  // mark to 11.
  next.settle('c1', 12);
  next.mark('c1', 11);
  await written();
  expect(store.json(KEY)).toEqual({ c1: 11 });
  next.settle('c1', 11);
  await written();
  expect(await store.getMeta(KEY)).toBeNull();
});

test('a mark that was settled before the store was read does not come back from it', async () => {
  const queue = createReadQueue(memoryMeta({ [KEY]: { c1: 12, c2: 5 } }));
  queue.mark('c1', 15);
  queue.settle('c1', 15);
  queue.mark('c2', 4);
  // The change { settled: 15 } covers the stored 12, so c1 stays away. For c2 the higher of the
  // stored 5 and the marked 4 wins.
  await queue.load();
  expect([...queue.pending()]).toEqual([['c2', 5]]);
});

test('a failed write is repeated with the next change', async () => {
  const store = memoryMeta();
  const queue = createReadQueue(store);
  store.isBroken = true;
  queue.mark('c1', 1);
  await written();
  store.isBroken = false;
  // A failed write keeps its change but doesn't retry by itself; this mark starts a write that
  // carries both.
  queue.mark('c2', 2);
  await written();
  expect(store.json(KEY)).toEqual({ c1: 1, c2: 2 });
});

test('a damaged entry is neither read nor overwritten, and marks still work in memory', async () => {
  const partly = memoryMeta({ [KEY]: { a: 0, b: -1, c: 1.5, d: '7', e: 2 } });
  const queue = createReadQueue(partly);
  await queue.load();
  expect([...queue.pending()]).toEqual([['e', 2]]);
  // Here the entry as a whole is unusable, so reading it throws before anything is written.
  for (const entry of ['[]', 'null', 'no json']) {
    const store = memoryMeta({ [KEY]: entry });
    const damaged = createReadQueue(store);
    await damaged.load();
    damaged.mark('c1', 4);
    await written();
    expect([damaged.pending().get('c1'), store.writes]).toEqual([4, 0]);
  }
});

const chat = (id: string, lastSeq: number, read: number, unread = 1): Conversation => ({
  id,
  kind: 'direct',
  title: '',
  createdAt: '2026-03-02T08:00:00.000Z',
  rev: 1,
  lastSeq,
  unread,
  members: [{ userId: 'u1', name: 'Ani', role: 'member', lastReadSeq: read }],
});

test('sends what the server does not know and settles the rest', () => {
  // A mark counts as known once the member's own position reaches the smaller of mark and lastSeq:
  // 40 covers min(50, 40), but 10 doesn't cover min(20, 50).
  const chats = [chat('behind', 50, 10), chat('reached', 40, 40), chat('equal', 50, 20)];
  const marks = new Map([
    ['behind', 20],
    ['reached', 50],
    ['equal', 20],
    ['left', 5],
  ]);
  expect(readsDue(marks, chats, 'u1')).toEqual({
    send: [['behind', 20]],
    settle: [
      ['reached', 50],
      ['equal', 20],
      ['left', 5],
    ],
  });
});

test('a chat read to its end shows nothing unread, as the same object each time', () => {
  const chats = [chat('a', 5, 0), chat('b', 5, 0)];
  const marks = new Map([
    ['a', 5],
    ['b', 4],
  ]);
  const shown = withPendingReads(chats, marks);
  expect(shown.map(({ unread }) => unread)).toEqual([0, 1]);
  expect([shown[0] === withPendingReads(chats, marks)[0], shown[1] === chats[1]]).toEqual([
    true,
    true,
  ]);
  expect(withPendingReads(chats, new Map())).toBe(chats);
  expect([readTarget(chats[0], 9), readTarget(chat('c', 5, 5, 0), 9)]).toEqual([5, undefined]);
  expect([readTarget(undefined, 9), readTarget(undefined, 0)]).toEqual([9, undefined]);
});

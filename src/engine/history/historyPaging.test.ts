/*
 * Checks that the loaded part of a chat's history stays free of gaps while newest pages are
 * reloaded and older ones are added. A simulated chat with consecutive numbers serves the pages,
 * so a hole shows up as a missing number. The later tests change the cache during a read, which is
 * why the functions get a getter for the cache and not a value.
 */
import { expect, test } from 'vitest';
import type { HistoryCache, PageReader } from '#/engine/queues.types';
import type { KeptMessage } from '#/model/records';
import {
  changeLoaded,
  emptyHistory,
  loadedMessages,
  loadOlderInto,
  reloadHistory,
} from './historyPaging';

const SIZE = 60;

const message = (seq: number): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  senderId: 'u1',
  kind: 'text',
  body: `${seq}`,
  createdAt: '2026-03-01T00:00:00.000Z',
  seq,
});

/** A chat with messages 1 to `top`, and how often its pages were read. */
function source(top: number) {
  // A `before` of 0 asks for the newest page, other values for the messages below them. With 100
  // messages, 0 gives 41 to 100 and 41 gives 1 to 40. An empty chat gives no messages and reports
  // its end at once.
  let reads = 0;
  const read: PageReader = async (before) => {
    reads += 1;
    const end = before === 0 ? top : before - 1;
    const from = Math.max(1, end - SIZE + 1);
    const messages = Array.from({ length: end - from + 1 }, (_, at) => message(from + at));
    return { messages, end: from === 1 };
  };
  return { read, reads: () => reads };
}

const seqs = (cache: HistoryCache) => loadedMessages(cache).map(({ seq }) => seq);
const upTo = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, at) => from + at);

/**
 * Loads a chat of 100 messages completely, in two pages.
 */
async function visited(): Promise<HistoryCache> {
  const first = await reloadHistory(() => emptyHistory, source(100).read);
  expect(seqs(first)).toEqual(upTo(41, 100));
  const older = await loadOlderInto(() => first, source(100).read);
  expect(older).toMatchObject({ exhausted: true });
  return older!;
}

// At 250, three pages reach down to 71, which is inside the old 1 to 100, so both parts join. At
// 1100, ten pages reach only 501. The old messages are then given up, because 101 to 500 would be
// missing between them.
test.each([
  ['nothing new', 100, 1, upTo(1, 100)],
  ['a few', 110, 2, upTo(1, 110)],
  ['a page and more', 170, 3, upTo(1, 170)],
  ['the old window is joined', 250, 3, upTo(1, 250)],
  ['too many: paging starts again', 1100, 10, upTo(501, 1100)],
])('a reload leaves no gap: %s', async (_, top, reads, shown) => {
  const old = await visited();
  const now = source(top);
  const cache = await reloadHistory(() => old, now.read);
  expect(seqs(cache)).toEqual(shown);
  expect(now.reads()).toBe(reads);
  expect(cache.exhausted).toBe(shown[0] === 1);
});

test('a short chat is exhausted with its first page', async () => {
  const cache = await reloadHistory(() => emptyHistory, source(30).read);
  expect(cache.exhausted).toBe(true);
  expect(await loadOlderInto(() => cache, source(30).read)).toBeUndefined();
});

// The empty first page already reported the end. If the reload kept that, 1 to 40 could not be
// loaded any more.
test('a chat that was opened empty can be paged once it has filled up', async () => {
  const opened = await reloadHistory(() => emptyHistory, source(0).read);
  const cache = await reloadHistory(() => opened, source(100).read);
  expect(seqs((await loadOlderInto(() => cache, source(100).read))!)).toEqual(upTo(1, 100));
});

// A stored own message doesn't prove that its neighbours are loaded. With 239 messages the pages
// are 180 to 239 and 120 to 179, and the second one starts exactly at the own message 120, though
// nothing below it has been read.
test.each([
  ['a chat that was opened with nothing else', 0, 120, 170],
  ['the newest page starts with the own message', 0, 120, 179],
  ['an earlier page starts with it', 0, 120, 239],
  ['a chat that was read before', 100, 450, 500],
])(
  'what is pulled after an own message was stored leaves no gap: %s',
  async (_, read, own, top) => {
    const before = await reloadHistory(() => emptyHistory, source(read).read);
    const recent = [...before.recent, message(own)];
    // Adds the own message as if it had just been stored: in the last case `recent` holds 41 to
    // 100 and then 450, with the floor still at 41.
    let cache: HistoryCache = { ...before, recent, floor: recent[0]!.seq };
    cache = await reloadHistory(() => cache, source(top).read);
    while (!cache.exhausted) cache = (await loadOlderInto(() => cache, source(top).read))!;
    expect(seqs(cache)).toEqual(upTo(1, top));
  },
);

test('an older page that a reload has overtaken is dropped rather than leaving a gap', async () => {
  let cache = await reloadHistory(() => emptyHistory, source(100).read);
  // The chat is reloaded to 501 to 1100 while the older page is under way. Adding its messages, 1
  // to 40, would leave 41 to 500 out.
  const slow: PageReader = async (before) => {
    cache = await reloadHistory(() => cache, source(1100).read);
    return source(100).read(before);
  };
  const after = await loadOlderInto(() => cache, slow);
  expect(seqs(after!)).toEqual(upTo(501, 1100));
});

test('a late page leaves no gap if the chat was read and paged meanwhile', async () => {
  let cache = emptyHistory;
  // By the time this page, 51 to 110, arrives, the cache that was empty at the start holds 1 to
  // 100. The result has to build on that newer state.
  const late: PageReader = async (before) => {
    cache = await reloadHistory(() => cache, source(100).read);
    cache = (await loadOlderInto(() => cache, source(100).read))!;
    return source(110).read(before);
  };
  expect(seqs(await reloadHistory(() => cache, late))).toEqual(upTo(1, 110));
});

test('older pages stay if messages are removed while the newest ones are read', async () => {
  const pages = new Map([['c1', await reloadHistory(() => emptyHistory, source(300).read)]]);
  const latest = () => pages.get('c1')!;
  pages.set('c1', (await loadOlderInto(latest, source(300).read))!);
  const read: PageReader = async (before) => {
    // First the lowest message of the window, then one on the page that has been read.
    changeLoaded(pages, 'c1', before === 0 ? 'm241' : 'm280', () => undefined);
    // The removed message is left out here too, or the page from 191 to 250 would bring it back.
    const { messages, end } = await source(310).read(before);
    return { messages: messages.filter(({ id }) => id !== 'm241'), end };
  };
  // 181 is the lowest message of the older page, so it is still first only if that page was kept.
  expect(seqs(await reloadHistory(latest, read))[0]).toBe(181);
});

/*
 * Drives the search store without React, on fake timers, so that the pause of 300 ms passes on
 * command. The tests cover when a search is sent, which answers count and when a query is opened
 * anew; the last one checks how hits are matched against the current chats.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SearchHit } from '#/model/messages/findMessages';
import type { ChatRow } from '#/model/records';
import { hitsIn } from './MessageHits';
import { createMessageSearch } from './messageSearch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('searches once typing pauses, and never for a single character', async () => {
  const { state, start } = createMessageSearch();
  const ask = vi.fn(async (_query: string) => Promise.reject(new Error('offline')));
  const find = (query: string) => () => ask(query);
  // One character, though its string length is 2.
  start(find, '😀');
  expect(state.get().isPending).toBe(false);
  const cancel = start(find, 'lu');
  // One millisecond short of the pause, so cancelling still prevents the request for "lu".
  await vi.advanceTimersByTimeAsync(299);
  cancel?.();
  start(find, 'lun');
  expect(state.get().isPending).toBe(true);
  await vi.advanceTimersByTimeAsync(300);
  expect(ask.mock.calls.map(([query]) => query)).toEqual(['lun']);
  // The rejected request ends as an empty result and doesn't leave the search pending.
  expect(state.get()).toEqual({ hits: [], isPending: false });
});

test('the answer to an earlier text is dropped', async () => {
  const { state, start } = createMessageSearch();
  let answer = (_hits: SearchHit[]) => {};
  const cancel = start(() => () => new Promise((resolve) => (answer = resolve)), 'old');
  await vi.advanceTimersByTimeAsync(300);
  // The request is already under way, so clearing the timer no longer helps; the aborted signal is
  // what discards its answer.
  cancel?.();
  start(() => async () => [{ id: 'new' } as SearchHit], 'new');
  await vi.advanceTimersByTimeAsync(300);
  answer([{ id: 'old' } as SearchHit]);
  await vi.advanceTimersByTimeAsync(0);
  expect(state.get().hits).toEqual([{ id: 'new' }]);
});

test('a repeat changes nothing until its answer, and a search opened again begins anew', async () => {
  const { state, start } = createMessageSearch();
  const find = vi.fn((_query: string) => async () => []);
  start(find, 'lunch');
  await vi.advanceTimersByTimeAsync(300);
  start(find, 'lunch')?.();
  expect(state.get().isPending).toBe(false);
  // An empty text forgets the open query, so the next "lunch" calls find a second time. The repeat
  // before it reused the first.
  start(find, '');
  start(find, 'lunch');
  expect(state.get().isPending).toBe(true);
  expect(find).toHaveBeenCalledTimes(2);
});

test('hits leave at once with their chat or message', () => {
  const hit = (id: string, seq: number) => ({ chatId: 'c1', id, seq }) as SearchHit;
  const chat = { id: 'c1', clearedSeq: 1, messages: [{ id: 'deleted', deleted: true }] };
  // In turn: not above clearedSeq, marked as deleted, still there, and in a chat that isn't
  // listed.
  const hits = [
    hit('cleared', 1),
    hit('deleted', 2),
    hit('left', 3),
    { ...hit('x', 4), chatId: 'c2' },
  ];
  expect(hitsIn([chat as ChatRow], hits).map((found) => found.hit.id)).toEqual(['left']);
});

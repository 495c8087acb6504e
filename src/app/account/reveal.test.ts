/*
 * Checks the search back through a chat's history on fake time. The helper's `loadOlder` adds one
 * message per call to the store that `loadUntil` reads, so the number of calls shows how far the
 * search went.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { createStore } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { loadUntil } from './reveal';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const chats = createStore<ChatRow[]>([]);
const has = (id: string) => (chat: ChatRow) => chat.messages.some((message) => message.id === id);

/** A chat of which only the newest message is loaded, and whose older pages hold one message each. */
function open(older: string[]) {
  // A `loadedSeq` of 0 stands for a history that has not been read yet.
  const row = (ids: string[], loadedSeq = 9) =>
    [{ id: 'a', loadedSeq, messages: ids.map((id) => ({ id })) }] as ChatRow[];
  const loaded = ['newest'];
  chats.set(row(loaded, 0));
  const loadOlder = vi.fn(async () => {
    // `older` runs from oldest to newest, so pages are taken from its end.
    loaded.unshift(older.pop()!);
    chats.set(row(loaded));
    return older.length > 0;
  });
  return { loadOlder, read: () => chats.set(row(loaded)) };
}

test('waits for the first page, then loads back to the message, however far that is', async () => {
  const { loadOlder, read } = open(Array.from({ length: 90 }, (_, n) => `m${n}`));
  const done = loadUntil(chats, loadOlder, 'a', has('m30'));
  await vi.advanceTimersByTimeAsync(500);
  expect(loadOlder).not.toHaveBeenCalled();
  read();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await done).toBe(true);
  // From m89 back to m30 is 60 messages, one per call.
  expect(loadOlder).toHaveBeenCalledTimes(60);
});

test('a history that could not be read does not count as read to its end', async () => {
  const { loadOlder } = open(['m1']);
  const lost = loadUntil(chats, loadOlder.mockResolvedValue(false), 'a', has('m1'));
  // `loadedSeq` stays 0 through all 100 polls, about 8 seconds, and the search ends before asking
  // for a page.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await lost).toBe(false);
});

test('a page that fails is tried again, and a long outage ends the search', async () => {
  const { loadOlder, read } = open(['m1', 'm2']);
  read();
  loadOlder.mockRejectedValueOnce(new NetworkError());
  const found = loadUntil(chats, loadOlder, 'a', has('m1'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await found).toBe(true);

  // Now every page fails, and the fourth failure in a row ends the search at the latest.
  loadOlder.mockRejectedValue(new NetworkError());
  const lost = loadUntil(chats, loadOlder, 'a', has('m0'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await lost).toBe(false);
});

/*
 * Feeds a scheduled list with scripted answers under a fake clock, and records the second at which
 * each read happens. The tests use those times to show when the list retries, when it gives up,
 * and which calls make it read again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { createScheduledList } from './useScheduled';

beforeEach(() => {
  vi.useFakeTimers();
  // Fixes the random part of the waits, so the read times can be compared exactly.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});
afterEach(() => vi.useRealTimers());

/**
 * Each read takes the next answer: an Error is thrown, and a string becomes the id of a single
 * message. Once the answers run out, reads succeed with "last".
 */
function listOver(answers: (Error | string)[]) {
  const account = new AbortController();
  const start = Date.now();
  const readAt: number[] = [];
  const list = createScheduledList(
    {
      scheduleSession: () => ({
        signal: account.signal,
        async scheduled(conversationId) {
          readAt.push(Math.round((Date.now() - start) / 1000));
          const answer = answers.shift() ?? 'last';
          if (answer instanceof Error) throw answer;
          return [{ id: answer, conversationId, body: '', sendAt: '' }];
        },
      }),
    },
    'c1',
  );
  return { list, account, readAt };
}

test('waits longer after each failure, then leaves the next try to the user', async () => {
  const { list, readAt } = listOver(Array(5).fill(new NetworkError()));
  list.start();
  await vi.advanceTimersByTimeAsync(300_000);
  // The waits between reads are 2, 10, 30 and 60 seconds. After the fifth failure no further read
  // follows by itself.
  expect([readAt, list.shown.get()]).toEqual([[0, 2, 12, 42, 102], { failed: true }]);
  // A refresh does not revive a list that has given up; only the reload below does.
  list.refresh();
  await vi.advanceTimersByTimeAsync(100_000);
  expect(readAt).toHaveLength(5);
  list.reload();
  await vi.advanceTimersByTimeAsync(1000);
  expect(list.shown.get()).toMatchObject({ list: [{ id: 'last' }], failed: false });
});

test('a list that gave up without a network reads again when it is reopened', async () => {
  const { list } = listOver(Array(5).fill(new NetworkError()));
  const stop = list.start();
  await vi.advanceTimersByTimeAsync(300_000);
  stop();
  list.start();
  await vi.advanceTimersByTimeAsync(0);
  expect(list.shown.get().list).toMatchObject([{ id: 'last' }]);
});

test('a refusal stops the retries; many changes cause only one read', async () => {
  const { list, readAt } = listOver(['a', new ApiError(403, 'forbidden', '')]);
  const stop = list.start();
  await vi.advanceTimersByTimeAsync(5000);
  for (let changes = 0; changes < 5; changes++) list.refresh();
  await vi.advanceTimersByTimeAsync(100_000);
  // Five refreshes cause one read, at second 5. Its refusal sets `failed`, but the list read
  // earlier stays on show.
  expect([readAt, list.shown.get()]).toMatchObject([[0, 5], { list: [{ id: 'a' }], failed: true }]);
  stop();
  // After `stop`, even a reload reads nothing.
  list.reload();
  await vi.advanceTimersByTimeAsync(5000);
  expect(readAt).toHaveLength(2);
});

test('the list is cleared when the account ends', async () => {
  const { list, account } = listOver(['a']);
  list.start();
  await vi.advanceTimersByTimeAsync(1000);
  expect(list.shown.get().list).toHaveLength(1);
  account.abort();
  // The clock is not advanced here, so the list must be cleared during the abort itself.
  expect(list.shown.get()).toEqual({ failed: false });
});

/*
 * Drives the read sender with fake timers, a list of due chats and a list of prepared answers.
 * Each send records its time since the start, so the tests can check the gaps between requests as
 * well as their order. A mark stays first in the list until it is settled, which is why a failed
 * one is sent again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { isWaiting, NO_WAIT } from '#/base/wait';
import { createReadSender } from './readSender';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** Each request gets the next of these answers; undefined means success. */
function sender(due: string[], answers: (Error | undefined)[]) {
  const sent: [string, number][] = [];
  const settled: [string, boolean][] = [];
  const start = Date.now();
  const hold = { wait: NO_WAIT };
  const stopping = new AbortController();
  const account = { isSignedIn: true };
  const reads = createReadSender({
    signal: stopping.signal,
    owns: () => account.isSignedIn,
    hold,
    onHold: () => {},
    // Looks at the first chat without removing it; only settle() takes it off.
    next: () => {
      const [id] = due;
      if (!id) return undefined;
      return {
        async send() {
          sent.push([id, Date.now() - start]);
          const answer = answers.shift();
          if (answer) throw answer;
        },
        settle(ok) {
          settled.push([id, ok]);
          due.shift();
        },
      };
    },
  });
  reads.wake();
  return { sent, settled, hold, stopping, account, reads };
}

test('one mark a second; what is refused for good is dropped', async () => {
  const { sent, settled } = sender(
    ['a', 'b', 'c'],
    [undefined, new ApiError(403, 'forbidden', '')],
  );
  // The refused b is settled with false and still uses up its second, so c follows at 2000.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent).toEqual([
    ['a', 0],
    ['b', 1000],
    ['c', 2000],
  ]);
  expect(settled).toEqual([
    ['a', true],
    ['b', false],
    ['c', true],
  ]);
});

test('waits as long as the server asks, then sends the same mark', async () => {
  const { sent, hold } = sender(['a'], [new ApiError(429, 'rate_limited', '', 30)]);
  await vi.advanceTimersByTimeAsync(29_900);
  expect([sent.length, isWaiting(hold.wait)]).toEqual([1, true]);
  await vi.advanceTimersByTimeAsync(200);
  expect(sent).toHaveLength(2);
});

test('failures in a row wait longer and longer, up to a minute', async () => {
  // A fixed random value makes the waits exact. They double from one second until 64 would exceed
  // the limit of 60.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const { sent } = sender(['a'], Array(9).fill(new NetworkError()));
  await vi.advanceTimersByTimeAsync(400_000);
  const waits = sent.slice(1).map(([, at], index) => Math.round((at - sent[index]![1]) / 1000));
  expect(waits).toEqual([1, 2, 4, 8, 16, 32, 60, 60, 60]);
});

test('nothing is sent or settled after the account has changed', async () => {
  const { sent, settled, account, reads } = sender(['a', 'b'], []);
  // The loop has already been woken, but it asks owns() again before it takes a mark, so a is
  // never sent.
  account.isSignedIn = false;
  await vi.advanceTimersByTimeAsync(2000);
  reads.wake();
  await vi.advanceTimersByTimeAsync(2000);
  expect([sent, settled]).toEqual([[], []]);
});

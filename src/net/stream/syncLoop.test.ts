/*
 * Checks when passes of the sync loop begin, and how the read policies space out and stop retries.
 * Time is faked throughout, so start times can be compared exactly. `recorded` builds a loop with
 * a gap of 1000 ms and notes each start relative to the loop's creation; the tests then wake, hold
 * or stop it and advance the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import { createReadPolicies, failedRead, readWait, recoverRead } from '#/net/http/readPolicy';
import { createSyncLoop, RETRY_TIMER_MAX } from './syncLoop';

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A loop whose passes take a while, with the times at which they began. */
function recorded(passMs: number, next: number | null = null) {
  const starts: number[] = [];
  const begun = Date.now();
  const loop = createSyncLoop(async () => {
    starts.push(Date.now() - begun);
    await new Promise((resolve) => setTimeout(resolve, passMs));
    return next;
  }, 1000);
  return { loop, starts };
}

test('many wakes during a pass are one more pass, after the gap', async () => {
  const { loop, starts } = recorded(300, 60_000);
  loop.wake();
  await vi.advanceTimersByTimeAsync(100);
  for (let n = 0; n < 3; n++) loop.wake();
  await vi.advanceTimersByTimeAsync(30_000);
  // The pass ends at 300 ms with a rerun wanted, so the remaining 700 ms of the gap are armed
  // instead of the planned 60,000.
  expect(starts).toEqual([0, 1000]);
});

test('a wake during a long pass is not lost when that pass plans nothing', async () => {
  const { loop, starts } = recorded(3000);
  loop.wake();
  await vi.advanceTimersByTimeAsync(100);
  loop.wake();
  // The timer set by the wake fires at 1000 ms, while the pass is still running, and only notes
  // the rerun. The second pass starts when the first ends, at 3000 ms.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(starts).toHaveLength(2);
});

test('holds delay the next pass', async () => {
  const { loop, starts } = recorded(0);
  loop.holdDuring(waitFor(10_000));
  // An endless wait is expected to leave the 10 seconds already imposed as they are.
  loop.holdDuring(waitFor(Number.POSITIVE_INFINITY));
  loop.hold(30_000);
  loop.retryNow();
  await vi.advanceTimersByTimeAsync(9_999);
  expect(starts).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(starts).toEqual([10_000]);
});

test('a clock set back by a day costs no more than the gap', async () => {
  // A later start than the usual 1,000,000 keeps the clock positive when a day, 86,400,000 ms, is
  // taken off.
  vi.setSystemTime(1_000_000_000);
  const { loop, starts } = recorded(0);
  loop.wake();
  await vi.advanceTimersByTimeAsync(10);
  vi.setSystemTime(Date.now() - 86_400_000);
  loop.wake();
  await vi.advanceTimersByTimeAsync(1000);
  expect(starts).toHaveLength(2);
  const timing = { wait: NO_WAIT, serverWait: NO_WAIT, lastRun: Date.now() + 86_400_000 };
  expect(readWait(timing)).toBe(0);
});

test('a loop without a next pass waits to be woken, and a stopped loop schedules nothing', async () => {
  const { loop, starts } = recorded(100);
  // A negative delay counts as 0, so the first pass starts at once.
  loop.arm(-5);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(vi.getTimerCount()).toBe(0);
  loop.wake();
  await vi.advanceTimersByTimeAsync(0);
  expect(starts).toEqual([0, 60_000]);
  loop.stop();
  // Stopping doesn't interrupt the running pass; its own 100 ms timer must run out before the
  // count can be 0.
  await vi.advanceTimersByTimeAsync(100);
  loop.wake();
  expect(vi.getTimerCount()).toBe(0);

  const set = vi.spyOn(globalThis, 'setTimeout');
  // A delay beyond the 32-bit limit would make setTimeout fire almost at once, hence the clamp.
  createSyncLoop(() => null, 0).arm(3_000_000_000);
  expect(set.mock.calls[0]?.[1]).toBe(RETRY_TIMER_MAX);
});

test('a reader gives up after five failures in a row, for good after a refusal', () => {
  const policyOf = createReadPolicies();
  const owner = {};
  const { timing, budget } = policyOf(owner, 'a');
  timing.lastRun = Date.now();
  expect(readWait(timing)).toBe(1000);
  for (const step of [2000, 10_000, 30_000, 60_000]) {
    expect(failedRead(timing, budget, new NetworkError())).toBe(true);
    expect(msLeft(timing.wait)).toBe(step);
  }
  expect(failedRead(timing, budget, new NetworkError())).toBe(false);
  recoverRead(budget);
  expect(budget).toEqual({ failures: 0, stopped: false, permanent: false });

  const other = policyOf(owner, 'b');
  // Keys of one owner share their timing, but each has its own budget.
  expect(other.timing).toBe(timing);
  expect(failedRead(other.timing, other.budget, new ApiError(404, 'not_found', ''))).toBe(false);
  recoverRead(other.budget);
  expect(other.budget.stopped).toBe(true);

  // With 'a' and 'b' this makes 129 keys, enough for 'a' to lose its budget while 'b' keeps its
  // own.
  for (let key = 0; key < 127; key++) policyOf(owner, `k${key}`);
  expect(policyOf(owner, 'b').budget).toBe(other.budget);
  expect(policyOf(owner, 'a').budget).not.toBe(budget);
});

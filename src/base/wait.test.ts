/*
 * Reads `msLeft` at clock times set by hand, forwards and back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { longerWait, msLeft, waitFor } from './wait';

afterEach(() => void vi.useRealTimers());

test('a wait ends at its time, or for good when the clock is set back', () => {
  const start = 1_000_000;
  vi.useFakeTimers({ now: start });
  const wait = waitFor(5000);
  const leftAt = (now: number) => {
    vi.setSystemTime(now);
    return msLeft(wait);
  };
  expect([start, start + 4999, start + 5000].map(leftAt)).toEqual([5000, 1, 0]);
  // One millisecond before `since` ends the wait for good, so `start + 1000` gives 0 rather than
  // 4000.
  expect([start, start - 1, start + 1000].map(leftAt)).toEqual([5000, 0, 0]);
  // The ended wait loses although its `until` is later.
  expect(longerWait(wait, waitFor(1))).toEqual({ since: start + 1000, until: start + 1001 });
  expect(msLeft(waitFor(Number.POSITIVE_INFINITY))).toBe(0);
});

/*
 * Checks the retry timing against exact numbers, which takes a faked clock and a fixed
 * `Math.random`. Errors are built by hand and passed straight to the functions, so no request is
 * made. The sleep test drives an abort signal and also looks for timers left behind.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ApiError, abortError, hasNoMedia, isTimeout, NetworkError } from './errors';
import {
  backoff,
  deliveryRetryDelay,
  rateLimitWait,
  retryAfterOf,
  serverWait,
  sleep,
} from './retry';
import { msLeft } from './wait';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const limited = (retryAfter?: number) => new ApiError(429, 'rate_limited', '', retryAfter);

test('Retry-After as seconds or as a date', () => {
  // Dates count from now, so the clock is pinned: 08:00:10 is 10 seconds ahead, while 07:00 has
  // passed and gives 0.
  vi.useFakeTimers({ now: Date.parse('2025-01-31T08:00:00Z') });
  const cases: [string | null, number | undefined][] = [
    ['120', 120],
    ['1.2', 2],
    ['0', 0],
    ['-5', undefined],
    ['Fri, 31 Jan 2025 08:00:10 GMT', 10],
    ['Fri, 31 Jan 2025 07:00:00 GMT', 0],
    ['soon', undefined],
    [null, undefined],
  ];
  for (const [text, seconds] of cases) {
    expect(retryAfterOf({ headers: { get: () => text } }), String(text)).toBe(seconds);
  }
});

test('back-off between attempts', () => {
  vi.useFakeTimers();
  expect(msLeft(serverWait(limited()))).toBe(5000);
  expect(msLeft(serverWait(new ApiError(503, 'error', '')))).toBe(0);
  expect(msLeft(serverWait(new NetworkError()))).toBe(0);

  // At 0.5 the jitter factor is 0.75 + 0.5 × 0.5 = 1, which leaves the bare steps; attempt 4 would
  // give 16000 and is capped.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  expect([0, 1, 2, 3, 4, 9].map((n) => backoff(n))).toEqual([1000, 2000, 4000, 8000, 15000, 15000]);
  expect(deliveryRetryDelay(new NetworkError(), 10)).toBe(8000);
  expect(deliveryRetryDelay(limited(30), 0)).toBe(30_000);
  expect(deliveryRetryDelay(limited(1000), 0)).toBeUndefined();
  expect(deliveryRetryDelay(new ApiError(404, 'not_found', ''), 0)).toBeUndefined();
  expect(rateLimitWait(limited(60), 0)).toBe(60_000);
  expect(rateLimitWait(limited(61), 0)).toBeUndefined();
  expect(rateLimitWait(limited(1), 4)).toBeUndefined();
  // The budget has room for jitter here: 1000 + 0.5 × 500. A wait of 60 seconds uses it up, hence
  // exactly 60000 above.
  expect(rateLimitWait(limited(1), 3)).toBe(1250);
});

test('kinds of failure', () => {
  expect(isTimeout(abortError('preview timed out'))).toBe(true);
  expect(isTimeout(abortError())).toBe(false);
  expect(hasNoMedia(new ApiError(503, 'livekit_not_configured', ''))).toBe(true);
  expect(hasNoMedia(new ApiError(503, 'maintenance', ''))).toBe(false);
});

test('sleep ends with its signal', async () => {
  vi.useFakeTimers();
  const controller = new AbortController();
  // Attached before the abort, so that the rejection already has a handler when it comes.
  const cut = expect(sleep(1000, controller.signal)).rejects.toThrow('aborted');
  controller.abort();
  await cut;
  expect(vi.getTimerCount()).toBe(0);
  await expect(sleep(1000, controller.signal)).rejects.toThrow('aborted');
});

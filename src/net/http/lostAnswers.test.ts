/*
 * Checks when `onAnswersBack` fires, by sending fake transports through the real `fetchT`, which
 * records lost and good answers in module state. That state outlives a test, so the order of
 * requests and the fake clock decide each outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Fetch } from '#/platform/http.types';
import { onAnswersBack } from './lostAnswers';
import { fetchT } from './timedFetch';

const MINUTE = 60_000;
const answers =
  (status: number): Fetch =>
  async () =>
    new Response(null, { status });
const hangs: Fetch = (_url, init) =>
  new Promise((_, reject) => {
    // Settles only on abort, so an unanswered request ends through the 20-second limit or the
    // caller's cancellation.
    init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
  });
const breaks: Fetch = () => Promise.reject(new TypeError('no route'));

/** Never rejects. */
const ask = (transport: Fetch, signal?: AbortSignal) =>
  fetchT('http://lost.test/v1/x', { signal }, transport).catch(() => undefined);

async function times(count: number, ms: number, step: () => unknown) {
  for (let n = 0; n < count; n++) {
    step();
    await vi.advanceTimersByTimeAsync(ms);
  }
}

const retry = vi.fn();
let off = () => {};
let start = Date.now();

beforeEach(() => {
  // The tests share one connection, so each begins after a long quiet time.
  start += 24 * 60 * MINUTE;
  vi.useFakeTimers({ now: start });
  retry.mockReset();
  off = onAnswersBack(retry);
});
afterEach(() => {
  off();
  vi.useRealTimers();
});

test.each([
  ['a time-out', hangs],
  ['a broken connection', breaks],
])('the first success after %s is told, once', async (_case, transport) => {
  void ask(transport);
  await vi.advanceTimersByTimeAsync(20_000);
  // A 503 or 429 is neither ok nor a 304, so it doesn't count as the server being back.
  await ask(answers(503));
  await ask(answers(429));
  expect(retry).not.toHaveBeenCalled();
  await ask(answers(204));
  await ask(answers(204));
  expect(retry).toHaveBeenCalledTimes(1);
});

test('ordinary use and cancelled requests are not told', async () => {
  const leaving = new AbortController();
  void ask(hangs, leaving.signal);
  leaving.abort();
  await times(3, MINUTE, () => ask(answers(404)));
  await ask(answers(204));
  expect(retry).not.toHaveBeenCalled();
});

test('a request that always times out is retried ever less often, until the line is good again', async () => {
  const stuck = vi.fn(hangs);
  retry.mockImplementation(() => void ask(stuck));
  void ask(stuck);
  // An hour of good answers every 10 seconds. The pauses grow 5, 10, 20, 40, 80, 160 and then stay
  // at 300 seconds.
  await times(360, 10_000, () => ask(answers(204)));
  expect(stuck.mock.calls.length).toBeGreaterThan(12);
  expect(stuck.mock.calls.length).toBeLessThan(20);

  retry.mockReset();
  // Ten minutes outlast the longest pause plus the quiet time (5 + 2), so the next loss is told at
  // once.
  await times(60, 10_000, () => ask(answers(204)));
  retry.mockClear();
  await ask(breaks);
  await ask(answers(204));
  expect(retry).toHaveBeenCalledTimes(1);
});

/*
 * Checks with fake timers when the stream loop opens its streams. `open` starts a loop on a fake
 * API and records the second of each opening, while the tests let fake time pass and compare those
 * moments. Each call makes its own account signal, so retry state kept for one sign-in doesn't
 * reach the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { StreamUnsupported } from '#/net/stream/eventStream';
import type { ChatApi } from '#/net/types';
import { startStreamLoop } from './streamLoop';

beforeEach(() => {
  vi.useFakeTimers();
  // Takes the chance out of the delays: after a long stream, for instance, 1000 + 1000 * 0.5 gives
  // 1.5 s.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Fakes streams that last `lifeMs` and then end with `end`. Records when each opens, in seconds.
 */
function open(lifeMs: number, end: () => Promise<void> = async () => {}) {
  const startedAt = Date.now();
  const opened: number[] = [];
  const run = new AbortController();
  const stream = (_: unknown, signal?: AbortSignal) =>
    new Promise<void>((resolve, reject) => {
      opened.push(Math.round((Date.now() - startedAt) / 100) / 10);
      const timer = setTimeout(() => end().then(resolve, reject), lifeMs);
      signal?.addEventListener('abort', () => {
        clearTimeout(timer);
        reject(signal.reason);
      });
    });
  const loop = startStreamLoop({
    api: { stream } as unknown as ChatApi,
    account: new AbortController().signal,
    signal: run.signal,
    paused: false,
    onEvent: () => {},
    onClosed: () => {},
  });
  return { loop, opened, run };
}

// A gap is the stream's life plus the delay. Streams of 10 s open at 0, 12, 26 and 44 s, so the
// first delays are 2, 4 and 8 s. A life of 40 s exceeds the limit of 30 s and resets the attempts,
// which leaves 40 + 1.5 s each time.
test.each<[string, number, () => Promise<void>, number[]]>([
  ['long streams are opened again at once', 40_000, async () => {}, [0, 41.5, 83, 124.5]],
  [
    'short streams are reopened with a growing delay',
    10_000,
    async () => {},
    [0, 12, 26, 44, 70, 112, 182],
  ],
  [
    'after a refusal no stream is opened for ten minutes',
    0,
    () => Promise.reject(new ApiError(403, '', '')),
    [0],
  ],
  ['no connection', 0, () => Promise.reject(new NetworkError()), [0, 2, 6, 14, 30, 62, 122, 182]],
])('%s', async (_, lifeMs, end, times) => {
  const { opened, run } = open(lifeMs, end);
  await vi.advanceTimersByTimeAsync(190_000);
  run.abort();
  expect(opened.slice(0, times.length)).toEqual(times);
  if (times.length === 1) expect(opened).toHaveLength(1);
});

test('a back-off ends when the clock is set back', async () => {
  const { opened, run } = open(0, () => Promise.reject(new NetworkError()));
  await vi.advanceTimersByTimeAsync(1000);
  // Moves the date but not the pending timers. A wait measured by the date alone would now last a
  // day longer.
  vi.setSystemTime(Date.now() - 86_400_000);
  await vi.advanceTimersByTimeAsync(10_000);
  run.abort();
  expect(opened.length).toBeGreaterThan(2);
});

test('where streams are not supported, none is opened again', async () => {
  const { opened } = open(0, () => Promise.reject(new StreamUnsupported()));
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(opened).toEqual([0]);
});

test('pause closes the stream, and resume reopens it at once', async () => {
  const { loop, opened } = open(1_000_000);
  await vi.advanceTimersByTimeAsync(5000);
  loop.pause();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(opened).toEqual([0]);
  loop.resume();
  await vi.advanceTimersByTimeAsync(0);
  expect(opened).toEqual([0, 65]);
});

// After openings at 0, 2, 6, 14, 30 and 62 s the next is due at 122 s, so at 70 s only
// `endBackoff` can bring one. The waits of 300 s and ten minutes are still running then.
test.each([
  ['its own back-off', new NetworkError(), 1],
  ['not a Retry-After', new ApiError(503, '', '', 300), 0],
  ['not the wait after a refusal', new ApiError(403, '', ''), 0],
])('`endBackoff` ends %s', async (_, error, newStreams) => {
  const { loop, opened, run } = open(0, () => Promise.reject(error));
  await vi.advanceTimersByTimeAsync(70_000);
  const before = opened.length;
  loop.endBackoff();
  await vi.advanceTimersByTimeAsync(100);
  run.abort();
  expect(opened.length - before).toBe(newStreams);
});

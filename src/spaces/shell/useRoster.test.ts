/*
 * Runs `readInto` on a fake clock against a scripted list of answers, where an error is thrown and
 * anything else is returned. Each case compares the seconds at which reads began and the last
 * value applied.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { readInto } from './useRoster';

beforeEach(() => {
  vi.useFakeTimers();
  // Fixes the random part of the pauses, so that the read times are exact.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const OFFLINE = new NetworkError();

test.each([
  ['is repeated with growing pauses', [OFFLINE, OFFLINE, OFFLINE, 'Ani'], [0, 1, 3, 7], 'Ani'],
  ['waits as long as the server asks', [new ApiError(503, '', '', 30), 'Ani'], [0, 30], 'Ani'],
  ['is not repeated after a refusal', [new ApiError(403, '', ''), 'Ani'], [0], undefined],
  [
    'is not repeated once the screen has closed',
    [...Array(9).fill(OFFLINE), 'Ani'],
    [0, 1, 3, 7, 15, 30, 45, 60],
    undefined,
  ],
])('a failed read %s', async (_, answers, seconds, result) => {
  const started = Date.now();
  const readAt: number[] = [];
  const apply = vi.fn();
  const close = readInto(async () => {
    // The number of reads so far picks the next answer.
    const answer = answers[readAt.length];
    readAt.push((Date.now() - started) / 1000);
    if (answer instanceof Error) throw answer;
    return answer;
  }, apply);
  await vi.advanceTimersByTimeAsync(60_000);
  close();
  // After closing at 60 seconds, another minute must bring no further read.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([readAt, apply.mock.lastCall?.[0]]).toEqual([seconds, result]);
});

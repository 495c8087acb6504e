/*
 * Runs the older-history loader without React, under fake timers, so that its waits can be checked
 * to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { NO_WAIT } from '#/base/wait';
import { createOlderLoader } from './useOlderMessages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(load: () => Promise<boolean>) {
  // The loader gets this same object at each step, so the revision never changes and a load that
  // reports the end stops the paging.
  const options = {
    chatId: 'c1',
    available: true,
    revision: 1,
    foreground: true,
    load,
    nearOldest: () => true,
    visible: () => true,
  };
  return createOlderLoader(() => options, { wait: NO_WAIT });
}

test('the first load comes after 600 ms, even if the first render asks for one', async () => {
  const load = vi.fn(async () => true);
  const loader = start(load);
  loader.wake();
  await vi.advanceTimersByTimeAsync(599);
  expect(load).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(load).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(300);
  expect(load).toHaveBeenCalledTimes(2);
  loader.stop();
});

test('only a failure makes the next page wait for seconds, and the spinner stays meanwhile', async () => {
  const load = vi.fn(async () => true);
  const loader = start(load.mockRejectedValueOnce(new NetworkError()));
  // The load at 600 ms fails and the retry is due 4000 ms later, at 4600, so at 4500 there is
  // still one call. By 5500 the retry and, 300 ms after it, the last page have run.
  await vi.advanceTimersByTimeAsync(4500);
  expect([load.mock.calls.length, loader.status.get().loading]).toEqual([1, true]);
  load.mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect([load.mock.calls.length, loader.status.get().loading]).toEqual([3, false]);
  loader.stop();
});

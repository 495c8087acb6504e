import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createOlderLoader } from './useOlderMessages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the first load comes after 600 ms, even if the first render asks for one', async () => {
  const load = vi.fn(async () => true);
  const options = {
    chatId: 'c1',
    available: true,
    revision: 1,
    foreground: true,
    load,
    nearOldest: () => true,
    visible: () => true,
  };
  const loader = createOlderLoader(() => options, { until: 0 });
  loader.wake();
  await vi.advanceTimersByTimeAsync(599);
  expect(load).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(load).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(4000);
  expect(load).toHaveBeenCalledTimes(2);
  loader.stop();
});

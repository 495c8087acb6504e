/*
 * Feeds sequences of statuses, owners and reconnect attempts to a connection notice and reads what
 * it shows after each step. Fake timers stand in for the real clock, so the tests can stop one
 * millisecond before a notice is due to change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConnectionNotice } from './connectionState';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

// The `unknown` between `offline` and `online` clears the notice but not the memory of having been
// offline, so `restored` still follows.
test('"connected again" shows for two seconds, and only after being offline', () => {
  const holder = createConnectionNotice('online', 'ana');
  holder.update('unknown', 'ana');
  holder.update('online', 'ana');
  expect(holder.notice.get()).toBeNull();
  holder.update('offline', 'ana');
  expect(holder.notice.get()).toBe('offline');
  holder.update('unknown', 'ana');
  expect(holder.notice.get()).toBeNull();
  holder.update('online', 'ana');
  vi.advanceTimersByTime(1999);
  expect(holder.notice.get()).toBe('restored');
  vi.advanceTimersByTime(1);
  expect(holder.notice.get()).toBeNull();
});

// The offline time was seen under `ana`, so `budi` coming online is not a restored connection.
test('changing the account resets the offline state', () => {
  const holder = createConnectionNotice('offline', 'ana');
  holder.update('online', 'budi');
  expect(holder.notice.get()).toBeNull();
});

// The second `connecting()` starts a fresh 8000 ms. In the last part, `online` replaces that timer
// with its own, so the notice ends at null and not at `offline`.
test('"connecting" ends on its timeout or when the connection is back', () => {
  const holder = createConnectionNotice('offline', 'ana');
  holder.connecting();
  holder.update('unknown', 'ana');
  holder.connecting();
  holder.update('offline', 'ana');
  vi.advanceTimersByTime(7999);
  expect(holder.notice.get()).toBe('connecting');
  vi.advanceTimersByTime(1);
  expect(holder.notice.get()).toBe('offline');

  holder.connecting();
  holder.update('online', 'ana');
  expect(holder.notice.get()).toBe('restored');
  vi.advanceTimersByTime(10_000);
  expect(holder.notice.get()).toBeNull();
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConnectionNotice } from './connectionState';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('"connected again" shows for two seconds to who saw the connection missing', () => {
  const holder = createConnectionNotice('online', 'ana');
  holder.update('unknown', 'ana');
  holder.update('online', 'ana');
  expect(holder.notice()).toBeNull();
  holder.update('offline', 'ana');
  expect(holder.notice()).toBe('offline');
  holder.update('unknown', 'ana');
  expect(holder.notice()).toBeNull();
  holder.update('online', 'ana');
  vi.advanceTimersByTime(1999);
  expect(holder.notice()).toBe('restored');
  vi.advanceTimersByTime(1);
  expect(holder.notice()).toBeNull();
});

test('another account starts without the old one’s missing connection', () => {
  const holder = createConnectionNotice('offline', 'ana');
  holder.update('online', 'budi');
  expect(holder.notice()).toBeNull();
});

test('an attempt ends by its own time limit or by the connection', () => {
  const holder = createConnectionNotice('offline', 'ana');
  holder.connecting();
  holder.update('unknown', 'ana');
  holder.connecting();
  holder.update('offline', 'ana');
  vi.advanceTimersByTime(7999);
  expect(holder.notice()).toBe('connecting');
  vi.advanceTimersByTime(1);
  expect(holder.notice()).toBe('offline');

  holder.connecting();
  holder.update('online', 'ana');
  expect(holder.notice()).toBe('restored');
  vi.advanceTimersByTime(10_000);
  expect(holder.notice()).toBeNull();
});

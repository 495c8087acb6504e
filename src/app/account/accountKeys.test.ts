/*
 * Checks when the key manager is made, on fake time and with a device id read that each test
 * settles by hand. `setUp` keeps a `resolve` and `reject` pair per read, so the length of `reads`
 * tells how often the id was asked for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { E2EE } from '#/crypto/types';
import { createAccountKeys } from './accountKeys';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const reads: { resolve(id: string): void; reject(error: Error): void }[] = [];
  const controller = new AbortController();
  const make = vi.fn((device: string) => ({ device }) as unknown as E2EE);
  const keys = createAccountKeys({
    signal: controller.signal,
    deviceId: () => new Promise((resolve, reject) => void reads.push({ resolve, reject })),
    make,
  });
  return { ...keys, reads, make, end: () => controller.abort() };
}

test('an unreadable device id is read again every five seconds', async () => {
  const { e2ee, renew, reads } = setUp();
  void renew();
  reads[0]!.reject(new Error('no answer'));
  await vi.advanceTimersByTimeAsync(4999);
  expect(reads).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  reads[1]!.resolve('d1');
  // Advancing by zero only lets the waiting promise callbacks run, so that the store is set before
  // it is read.
  await vi.advanceTimersByTimeAsync(0);
  expect(e2ee.get()).toEqual({ device: 'd1' });
});

test('an account that has ended gets no keys, also not after a wipe', async () => {
  const { renew, reads, make, end } = setUp();
  const first = renew();
  end();
  reads[0]!.resolve('d1');
  await Promise.all([first, renew()]);
  expect(make).not.toHaveBeenCalled();
});

test('a wipe while the device id is still being read makes the keys only once', async () => {
  const { renew, reads, make } = setUp();
  const both = Promise.all([renew(), renew()]);
  // Both reads are pending by now, because `renew` runs up to its first await at once. The first
  // call then finds its attempt 1 behind the newest, 2, and returns.
  for (const read of reads) read.resolve('d1');
  await both;
  expect(make).toHaveBeenCalledOnce();
});

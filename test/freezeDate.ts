import { onTestFinished, vi } from 'vitest';

/**
 * Stops `Date` until the test ends, while timers keep running. A test that counts seconds needs
 * this, because the time that it takes to run would be counted too.
 */
export function freezeDate(): void {
  vi.setSystemTime(Date.now());
  onTestFinished(() => void vi.useRealTimers());
}

/*
 * Checks day labels by calendar day rather than by elapsed hours: 23:59 and 00:01 are two minutes
 * apart, yet the first is yesterday.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NOW } from '#test/sampleRecords';
import { dayLabel } from './dayLabels';

beforeEach(() => void vi.useFakeTimers({ now: NOW }));

afterEach(() => void vi.useRealTimers());

test.each([
  [new Date(2025, 4, 19, 23, 59), 'Yesterday'],
  [new Date(2025, 4, 20, 0, 1), 'Today'],
  [new Date(2025, 4, 21), 'May 21'],
  [new Date(2025, 4, 18), 'May 18'],
])('%s is called %s', (date, label) => {
  expect(dayLabel(date, new Date(2025, 4, 20, 0, 1))).toBe(label);
});

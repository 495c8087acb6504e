/*
 * Freezes the clock at half an hour before midnight to check that a picked send time keeps its
 * calendar date, while the offset in days is worked out anew at each call.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { dateOf, HOUR_MS, sendTimeOf, whenFieldsProps } from './sendTime';

afterEach(() => void vi.useRealTimers());

test('the chosen day stays the same when midnight passes', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 23, 30) });
  const chosen = sendTimeOf(new Date(Date.now() + 2 * HOUR_MS));
  const onChange = vi.fn();
  const before = whenFieldsProps(chosen, onChange);
  vi.advanceTimersByTime(HOUR_MS);
  expect([before.days, whenFieldsProps(chosen, onChange).days]).toEqual([1, 0]);
  expect(dateOf(chosen)).toEqual(new Date(2026, 2, 3, 1, 30));
  // These fields were rendered before midnight.
  before.onDays(before.days + 1);
  // `before.days` is 1, so this asks for 2 days ahead, counted from the 2 March that the fields
  // captured, which gives 4 March although the clock has reached 3 March.
  expect(dateOf(onChange.mock.lastCall![0])).toEqual(new Date(2026, 2, 4, 1, 30));
});

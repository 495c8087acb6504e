/*
 * Checks that both distance limits and the speed limit are exclusive: exactly 90 pixels, 24 pixels
 * or 0.8 isn't enough.
 */
import { expect, test } from 'vitest';
import { swipeCloses } from './swipeDown';

test('a long swipe or a fast one closes a sheet', () => {
  const cases: [number, number, boolean][] = [
    [91, 0, true],
    [90, 0.1, false],
    [30, 0.9, true],
    [30, 0.8, false],
    [24, 5, false],
  ];
  for (const [distance, speed, closes] of cases) {
    expect(swipeCloses(distance, speed), `${distance} at ${speed}`).toBe(closes);
  }
});

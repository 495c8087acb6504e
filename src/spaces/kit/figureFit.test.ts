/*
 * Checks figureFit on ever longer figures, at size 36 in a room of 264.
 */
import { expect, test } from 'vitest';
import { figureFit } from './figureFit';

// Second row: 8 × 0.62 + 3 × 0.32 = 5.92, and 264 / 5.92 floors to 44.
test.each([
  ['a short figure grows like other text', '12', 36, 1.6],
  ['a longer one grows less', '2,990,003.5', 36, 44 / 36],
  ['a long one shrinks and never grows', '125,000,000,000', 31, 1],
  ['an endless one stays readable', '9'.repeat(100), 11, 1],
])('%s', (_, text, size, maxFontSizeMultiplier) => {
  expect(figureFit(text, 36, 264)).toEqual({ size, maxFontSizeMultiplier });
});

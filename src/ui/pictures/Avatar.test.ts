/*
 * Checks both branches: 20 gives 5, raised to 10; 48 gives 12.96, rounded to 13.
 */
import { expect, test } from 'vitest';
import { dotSize } from './Avatar';

test('the presence dot grows with the avatar and has a minimum size', () => {
  expect([20, 48].map(dotSize)).toEqual([10, 13]);
});

/*
 * Checks both sides of the limit: 500 - (187 + 300) leaves 13, while 188 leaves 12.
 */
import { expect, test } from 'vitest';
import { hasMoreBelow } from './MoreBelow';

test('the fade shows while more than 12 pixels are below a measured view', () => {
  expect([187, 188].map((y) => hasMoreBelow(y, 300, 500))).toEqual([true, false]);
  expect(hasMoreBelow(0, 0, 500)).toBe(false);
});

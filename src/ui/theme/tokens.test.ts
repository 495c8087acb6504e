/*
 * Checks the digits `alpha` adds: 0.5 gives 127.5, rounded to 128, hex 80.
 */
import { expect, test } from 'vitest';
import { alpha } from './tokens';

test('alpha appends the rounded, clamped opacity', () => {
  expect([0.15, 0.5, 0.22, -1, 2].map((o) => alpha('#ffffff', o).slice(7))).toEqual([
    '26',
    '80',
    '38',
    '00',
    'ff',
  ]);
});

/*
 * Runs window sizes through `splitLayout` and compares the whole result, with 671 and 672 on
 * either side of the narrowest split.
 */
import { expect, test } from 'vitest';
import { splitLayout } from './splitLayout';

test('splits the window only when both panes have room', () => {
  // 700 by 560 is wide enough but too low.
  const cases: [number, number, boolean, number][] = [
    [412, 915, false, 412],
    [700, 560, false, 700],
    [600, 960, false, 600],
    [671, 900, false, 671],
    [672, 900, true, 312],
    [800, 700, true, 312],
    [1024, 768, true, 360],
    [1100, 800, true, 360],
    [1280, 800, true, 380],
  ];
  for (const [width, height, split, listWidth] of cases) {
    expect(splitLayout(width, height), `${width} by ${height}`).toEqual({ split, listWidth });
  }
});

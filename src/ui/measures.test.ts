/*
 * Pins the thresholds of small layout, gesture and colour helpers, mostly with values on either
 * side of an edge.
 */
import { expect, test } from 'vitest';
import { splitLayout } from './frame/splitLayout';
import { hasMoreBelow } from './layout/MoreBelow';
import { swipeCloses } from './overlays/swipeDown';
import { dotSize } from './pictures/Avatar';
import { alpha } from './theme/tokens';

test('side by side only where both panes have room', () => {
  // Unsplit, the list takes the full width. Height counts too: 700 by 560 stays single, though 672
  // by 900 splits.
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

test('which swipes close a sheet', () => {
  // Distance alone closes at 91 but not at 90. A fast swipe may be shorter, yet 24 is too short
  // even at speed 5.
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

test('edges of small measures', () => {
  // 187 + 300 leaves 13 of 500, which counts as more; 188 leaves 12, which doesn't.
  expect([187, 188].map((y) => hasMoreBelow(y, 300, 500))).toEqual([true, false]);
  expect(hasMoreBelow(0, 0, 500)).toBe(false);
  expect([20, 48].map(dotSize)).toEqual([10, 13]);
  // 0.15 × 255 is 38.25, rounded to 38, hex 26. Values outside 0 to 1 are clamped.
  expect([0.15, 0.5, 0.22, -1, 2].map((o) => alpha('#ffffff', o).slice(7))).toEqual([
    '26',
    '80',
    '38',
    '00',
    'ff',
  ]);
});

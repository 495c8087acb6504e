/*
 * Checks the zoom geometry with one viewport and one fitted picture, whose numbers make the limits
 * easy to work out. Where a case expects `toBe`, the function must hand back the very object it
 * was given or the shared `IDENTITY`, not an equal copy.
 */
import { expect, test } from 'vitest';
import { clampView, fitSize, gestureStep, IDENTITY, toggleZoom, zoomAt } from './zoomView';

const port = { w: 400, h: 800 };
const content = { w: 400, h: 300 };
const touch = (id: string | number, x: number, y: number) => ({ id, x, y });

test('a picture is fitted whole, and one without a size takes the box', () => {
  // The width decides: min(400 / 4000, 800 / 3000) = 0.1.
  expect(fitSize({ w: 4000, h: 3000 }, port)).toEqual(content);
  expect(fitSize({ w: 0, h: 0 }, port)).toBe(port);
});

test('no gap at an edge while larger, centred where smaller', () => {
  // At scale 2 the picture is 800 by 600, so x may reach (800 - 400) / 2 = 200, while y has no
  // slack and returns to 0.
  expect(clampView({ scale: 2, x: 999, y: 50 }, port, content)).toEqual({ scale: 2, x: 200, y: 0 });
  // Scale 9 is cut to 6, which gives y a limit of (1800 - 800) / 2 = 500.
  expect(clampView({ scale: 9, x: Number.NaN, y: -9999 }, port, content)).toEqual({
    scale: 6,
    x: 0,
    y: -500,
  });
  expect(zoomAt({ scale: 2, x: 200, y: 0 }, 0.1, 10, 10, port, content)).toEqual(IDENTITY);
});

test('the point under the finger stays there', () => {
  const view = zoomAt(IDENTITY, 2, 100, 0, port, content);
  // The picture point that lay at 100 is drawn at its offset plus twice its distance.
  expect(view.x + 100 * view.scale).toBe(100);
});

test('a double tap zooms in, or back when zoomed', () => {
  // The threshold of 1.01 itself still counts as not zoomed, so this zooms in: 1.01 * 2.5 = 2.525.
  expect(toggleZoom({ ...IDENTITY, scale: 1.01 }, 0, 0, port, content).scale).toBeCloseTo(2.525);
  expect(toggleZoom({ ...IDENTITY, scale: 1.02 }, 0, 0, port, content)).toBe(IDENTITY);
});

test('one finger moves a zoomed picture, two pinch and move it', () => {
  const zoomed = { scale: 3, x: 0, y: 0 };
  const one = [[touch(1, 0, 0)], [touch(1, 30, 20)]] as const;
  expect(gestureStep(...one, IDENTITY, port, content)).toBe(IDENTITY);
  expect(gestureStep(...one, zoomed, port, content)).toEqual({ scale: 3, x: 30, y: 20 });

  const apart = [touch(1, -50, 0), touch(2, 50, 0)];
  const wider = [touch(1, -90, 0), touch(2, 110, 0)];
  // The distance grows from 100 to 200 and the midpoint moves from 0 to 10.
  expect(gestureStep(apart, wider, IDENTITY, port, content)).toEqual({ scale: 2, x: 10, y: 0 });
  // A distance of exactly 8 is still in the dead zone, so the scale stays and only the midpoint
  // moves the picture.
  const close = [touch(1, -4, 0), touch(2, 4, 0)];
  expect(gestureStep(close, wider, zoomed, port, content)).toEqual({ scale: 3, x: 10, y: 0 });
});

test('a changed set of fingers leaves the view as it is', () => {
  const zoomed = { scale: 3, x: 0, y: 0 };
  const [a, b, tenth] = [touch('1', 0, 0), touch('2', 90, 0), touch('10', 9, 0)];
  for (const [before, after] of [
    [[a], [a, b]],
    [[], [a]],
    // Ids are compared as text, so touch 10 sorts before touch 2 and replaces it.
    [
      [a, b],
      [a, b, tenth],
    ],
  ]) {
    expect(gestureStep(before!, after!, zoomed, port, content)).toBe(zoomed);
  }
});

/*
 * Runs the gesture recogniser with invented fingers on a 400 by 400 stage and checks what each
 * release gives. A swipe passes through start, move and release, and the moved view goes back into
 * the release. The taps share one recogniser and a clock held in a variable, so the gap between
 * them is exact.
 */
import { expect, test } from 'vitest';
import { IDENTITY, type ZoomView } from '#/ui/pictures/zoomView';
import { createPictureGesture } from './pictureGesture';

const size = { w: 400, h: 400 };
const stage = (view: ZoomView) => ({ view, box: size, picture: size });
const finger = (x: number, y = 0, id = 0) => ({ id, x, y });

// The third row fails on flatness, as 1.5 * 60 = 90 is more than 80. The fourth fails because
// exactly 70 isn't past the limit.
test.each([
  [-80, 40, 1, 1],
  [80, 0, 1, -1],
  [-80, 60, 1, undefined],
  [-70, 0, 1, undefined],
  [-80, 0, 2, undefined],
])('a swipe by %i, %i at scale %i pages by %s', (dx, dy, scale, page) => {
  const gesture = createPictureGesture();
  gesture.start([finger(0)]);
  const view = gesture.move([finger(dx, dy)], stage({ ...IDENTITY, scale }));
  expect(view.x).toBeCloseTo(scale > 1 ? dx : 0);
  expect(gesture.release(stage(view)).page).toBe(page);
});

test.each([
  [300, 40, false, 2.5],
  [320, 0, false, 1],
  [100, 50, false, 1],
  [100, 0, true, 1],
])(
  'a second tap after %i ms, %i away, with a second finger %s: scale %s',
  (ms, x, isPinch, scale) => {
    let now = 0;
    const gesture = createPictureGesture(() => now);
    gesture.start([finger(0)]);
    expect(gesture.release(stage(IDENTITY)).view).toBe(IDENTITY);
    now += ms;
    gesture.start([finger(x)]);
    if (isPinch) gesture.setPointers([finger(x), finger(90, 0, 1)]);
    expect(gesture.release(stage(IDENTITY)).view.scale).toBe(scale);
  },
);

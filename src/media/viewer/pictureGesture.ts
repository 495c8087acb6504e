/** Tells a double tap, a page swipe, a pan and a pinch apart. Points are relative to the stage's centre. */
import {
  gestureStep,
  type Size,
  type TouchPoint,
  toggleZoom,
  type ZoomView,
} from '#/ui/pictures/zoomView';

export const PAGE_SWIPE = 70;
const SWIPE_FLATNESS = 1.5;
/**
 * Both limits are exclusive. The distance is compared with sideways plus vertical travel, not with
 * a straight line.
 */
const TAP = { distance: 10, ms: 350 };
const DOUBLE_TAP = { distance: 50, ms: 320 };

export const isZoomed = ({ scale }: ZoomView) => scale > 1.01;

/** The step through the list that a sideways swipe asks for. */
export const pageStep = (dx: number) => (dx < 0 ? 1 : -1);

interface Stage {
  view: ZoomView;
  box: Size;
  picture: Size;
}

export function createPictureGesture(now: () => number = Date.now) {
  let pointers: readonly TouchPoint[] = [];
  let origin = { x: 0, y: 0, at: 0 };
  let last = { x: 0, y: 0 };
  // The farthest the first finger got from its origin, so one that wanders off and comes back is
  // no tap.
  let moved = 0;
  // Stays set until the next start. Otherwise the last finger of a pinch could page or tap as it
  // lifts.
  let pinched = false;
  let lastTap: typeof origin | undefined;

  // Every call records a tap, so `release` must call it just once per tap. A tap that comes too
  // late or too far away becomes the first of a new pair, while a completed pair is forgotten, so
  // a third quick tap doesn't toggle again.
  function isDoubleTap(): boolean {
    const [previous, tap] = [lastTap, { ...last, at: now() }];
    const isSecond =
      previous !== undefined &&
      tap.at - previous.at < DOUBLE_TAP.ms &&
      Math.hypot(tap.x - previous.x, tap.y - previous.y) < DOUBLE_TAP.distance;
    lastTap = isSecond ? undefined : tap;
    return isSecond;
  }

  function setPointers(touches: readonly TouchPoint[]) {
    pointers = touches;
    pinched ||= touches.length > 1;
  }

  return {
    start(touches: readonly TouchPoint[]) {
      last = touches[0] ?? last;
      origin = { ...last, at: now() };
      moved = 0;
      pinched = false;
      setPointers(touches);
    },
    /** A further finger went down or up. */
    setPointers,
    move(touches: readonly TouchPoint[], { view, box, picture }: Stage): ZoomView {
      // The step is measured from the previous pointers, so it has to come before they are
      // replaced.
      const next = gestureStep(pointers, touches, view, box, picture);
      setPointers(touches);
      last = touches[0] ?? last;
      moved = Math.max(moved, Math.abs(last.x - origin.x) + Math.abs(last.y - origin.y));
      return next;
    },
    release({ view, box, picture }: Stage): { view: ZoomView; page?: 1 | -1 } {
      if (pinched) return { view };
      if (moved < TAP.distance && now() - origin.at < TAP.ms) {
        return { view: isDoubleTap() ? toggleZoom(view, last.x, last.y, box, picture) : view };
      }
      const [dx, dy] = [last.x - origin.x, last.y - origin.y];
      // For dx -80 and dy 40 the limit is max(70, 60) = 70, so it is a swipe and pages by 1. With
      // dy 60 the limit rises to 90 and it isn't.
      const isSwipe = Math.abs(dx) > Math.max(PAGE_SWIPE, SWIPE_FLATNESS * Math.abs(dy));
      return isSwipe && !isZoomed(view) ? { view, page: pageStep(dx) } : { view };
    },
  };
}

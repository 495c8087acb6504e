/**
 * The geometry of a picture that is pinched, moved and double-tapped. The picture never leaves a
 * gap at an edge while it is larger than its viewport, and stays centred where it is smaller.
 */
import { clamp } from '#/base/clamp';

export interface ZoomView {
  scale: number;
  /** Offset of the picture's centre from the centre of its viewport. */
  x: number;
  y: number;
}
export interface Size {
  w: number;
  h: number;
}
/** Relative to the centre of the viewport. */
export interface TouchPoint {
  id: string | number;
  x: number;
  y: number;
}

export const MIN_SCALE = 1;
export const MAX_SCALE = 6;
export const DOUBLE_TAP_SCALE = 2.5;
export const IDENTITY: ZoomView = { scale: 1, x: 0, y: 0 };

const ZOOMED = 1.01;
/** Below this distance between the fingers, their ratio is too noisy to scale by. */
const PINCH_DEAD_ZONE = 8;

const allowedScale = (scale: number) => clamp(scale, MIN_SCALE, MAX_SCALE);

/** The picture's size when it is shown whole in the box. */
export function fitSize(natural: Size, box: Size): Size {
  if (!(natural.w > 0 && natural.h > 0)) return box;
  const factor = Math.min(box.w / natural.w, box.h / natural.h);
  return { w: natural.w * factor, h: natural.h * factor };
}

export function clampView(view: ZoomView, viewport: Size, content: Size): ZoomView {
  const scale = allowedScale(view.scale);
  const side = (offset: number, size: number, room: number) => {
    const limit = Math.max(0, (size * scale - room) / 2);
    return Number.isNaN(offset) ? 0 : clamp(offset, -limit, limit);
  };
  return {
    scale,
    x: side(view.x, content.w, viewport.w),
    y: side(view.y, content.h, viewport.h),
  };
}

/** Scales by the factor and brings the picture point under `from` to `to`. */
function zoomBetween(
  view: ZoomView,
  factor: number,
  from: { x: number; y: number },
  to: { x: number; y: number },
  viewport: Size,
  content: Size,
): ZoomView {
  const scale = allowedScale(view.scale * factor);
  const ratio = scale / view.scale;
  const next = {
    scale,
    x: to.x - (from.x - view.x) * ratio,
    y: to.y - (from.y - view.y) * ratio,
  };
  return clampView(next, viewport, content);
}

export function zoomAt(
  view: ZoomView,
  factor: number,
  x: number,
  y: number,
  viewport: Size,
  content: Size,
): ZoomView {
  return zoomBetween(view, factor, { x, y }, { x, y }, viewport, content);
}

export function toggleZoom(
  view: ZoomView,
  x: number,
  y: number,
  viewport: Size,
  content: Size,
): ZoomView {
  if (view.scale > ZOOMED) return IDENTITY;
  return zoomAt(view, DOUBLE_TAP_SCALE, x, y, viewport, content);
}

/** The two touches that control the gesture, the same two as long as their fingers stay down. */
const steering = (touches: readonly TouchPoint[]) =>
  touches
    .map((touch) => ({ ...touch, id: String(touch.id) }))
    .sort((a, b) => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0))
    .slice(0, 2);

/** The view after a move of the fingers; the given view itself when the move changes nothing. */
export function gestureStep(
  before: readonly TouchPoint[],
  after: readonly TouchPoint[],
  view: ZoomView,
  viewport: Size,
  content: Size,
): ZoomView {
  const [from, to] = [steering(before), steering(after)];
  if (from.length !== to.length || from.some((touch, i) => touch.id !== to[i]!.id)) return view;
  const [a, b] = from;
  const [c, d] = to;
  if (!a || !c) return view;
  if (!b || !d) {
    if (view.scale <= ZOOMED) return view;
    const moved = { ...view, x: view.x + c.x - a.x, y: view.y + c.y - a.y };
    return clampView(moved, viewport, content);
  }
  const [wide, now] = [Math.hypot(b.x - a.x, b.y - a.y), Math.hypot(d.x - c.x, d.y - c.y)];
  const factor = wide > PINCH_DEAD_ZONE && now > PINCH_DEAD_ZONE ? now / wide : 1;
  const middle = (p: TouchPoint, q: TouchPoint) => ({ x: (p.x + q.x) / 2, y: (p.y + q.y) / 2 });
  return zoomBetween(view, factor, middle(a, b), middle(c, d), viewport, content);
}

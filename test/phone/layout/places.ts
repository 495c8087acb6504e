/** Where views are in the window, after transforms and scrolling. */
import { type Box, isModalBox, type Offset } from './box';

/** Turns a view's own coordinates into those of the window: `x * scaleX + x0`. */
export interface Place {
  scaleX: number;
  scaleY: number;
  x0: number;
  y0: number;
}

interface Size {
  width: number;
  height: number;
}

export interface Rect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const WINDOW_PLACE: Place = { scaleX: 1, scaleY: 1, x0: 0, y0: 0 };

/**
 * The step is in the place's own units, so it is scaled before it is added. With `scaleX` 2 and
 * `x0` 10, a move by 5 gives `x0` 20.
 */
const moved = (place: Place, x: number, y: number): Place => ({
  ...place,
  x0: place.x0 + place.scaleX * x,
  y0: place.y0 + place.scaleY * y,
});

const scaled = (place: Place, x: number, y: number): Place => ({
  ...place,
  scaleX: place.scaleX * x,
  scaleY: place.scaleY * y,
});

/**
 * A percentage is a share of the view's own side, so '50%' of 200 is 100. Other values are taken
 * as plain numbers.
 */
function lengthOf(value: unknown, whole: number): number {
  const isShare = typeof value === 'string' && value.endsWith('%');
  return isShare ? (Number.parseFloat(value) / 100) * whole : Number(value);
}

/** `parent` is the place of the parent's content. Rotation is ignored. */
export function placeOf(box: Box, parent: Place): Place {
  // A modal has its own window.
  if (isModalBox(box)) return WINDOW_PLACE;
  const { transform } = box.props;
  let place = moved(parent, box.x, box.y);
  // Without a list of transform steps, the offset from the layout is the whole answer.
  if (!Array.isArray(transform) || typeof transform[0] !== 'object') return place;
  const [centerX, centerY] = [box.width / 2, box.height / 2];
  // Scaling keeps the middle of the view in place, so the origin goes there first and back at the
  // end. A view 100 wide at 0 with scale 0.5 gets `x0` 50 - 0.5 * 50 = 25 and covers 25 to 75.
  place = moved(place, centerX, centerY);
  // The order counts: a translation after a scale is itself scaled, because each step starts from
  // the place that the earlier ones left.
  for (const [name, value] of transform.flatMap((step: object) => Object.entries(step))) {
    if (name === 'translateX') place = moved(place, lengthOf(value, box.width), 0);
    if (name === 'translateY') place = moved(place, 0, lengthOf(value, box.height));
    if (name === 'scale') place = scaled(place, Number(value), Number(value));
    if (name === 'scaleX') place = scaled(place, Number(value), 1);
    if (name === 'scaleY') place = scaled(place, 1, Number(value));
  }
  return moved(place, -centerX, -centerY);
}

export const contentPlaceOf = ({ scroll }: Box, place: Place): Place =>
  scroll ? moved(place, -scroll.x, -scroll.y) : place;

/** What a scroll view holds. */
export function contentSizeOf(box: Box) {
  // The box's own size is the minimum, which also covers a box without children. A child at x 80
  // with width 50 in a box 100 wide gives 130.
  const ends = (side: (child: Box) => number) => box.children.map(side);
  return {
    width: Math.max(box.width, ...ends(({ x, width }) => x + width)),
    height: Math.max(box.height, ...ends(({ y, height }) => y + height)),
  };
}

/** The rectangle in the window of an area that is given in a view's own coordinates. */
export function rectIn(
  place: Place,
  { x = 0, y = 0, width, height }: Partial<Offset> & Size,
): Rect {
  const { scaleX, scaleY, x0, y0 } = moved(place, x, y);
  // A negative scale puts the far edge first: `y0` 100, `scaleY` -1 and height 40 give 100 and 60.
  // Sorting them keeps `top` at or above `bottom`.
  const xs = [x0, x0 + scaleX * width];
  const ys = [y0, y0 + scaleY * height];
  return {
    left: Math.min(...xs),
    top: Math.min(...ys),
    right: Math.max(...xs),
    bottom: Math.max(...ys),
  };
}

export const boxRect = ({ width, height }: Size, place: Place) => rectIn(place, { width, height });

/**
 * Rectangles that don't meet give a `right` below `left` or a `bottom` below `top`. The size
 * functions turn that into 0.
 */
export const intersection = (a: Rect, b: Rect): Rect => ({
  left: Math.max(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
});

export const widthOfRect = ({ left, right }: Rect) => Math.max(0, right - left);
export const heightOfRect = ({ top, bottom }: Rect) => Math.max(0, bottom - top);
export const isEmptyRect = (rect: Rect) => widthOfRect(rect) <= 0.5 || heightOfRect(rect) <= 0.5;

/** How much of a view the user can bring onto the free part of the screen. */
import { isSidewaysScroll } from './box';
import type { FrontView } from './frontViews';
import { contentSizeOf, type Rect } from './places';

/** Along one axis. */
interface Range {
  start: number;
  end: number;
}

const rangeOf = ({ left, top, right, bottom }: Rect, isSideways: boolean): Range =>
  isSideways ? { start: left, end: right } : { start: top, end: bottom };

/** The length that stays visible within `room` and every box around the view that cuts it off. */
export function reachableLength(view: FrontView, room: Range, isSideways: boolean): number {
  let { start, end } = rangeOf(view.rect, isSideways);
  /** How far the scroll views around it can still move it. */
  let [back, forth] = [0, 0];
  function clipTo(clip: Range) {
    const isTooFar = end > clip.end;
    const shift = isTooFar
      ? Math.max(-back, clip.end - end)
      : Math.min(forth, Math.max(0, clip.start - start));
    [back, forth] = [back + shift, forth - shift];
    start = Math.max(start + shift, clip.start);
    end = Math.min(end + shift, clip.end);
  }
  for (const { box, rect, place } of view.ancestors) {
    if (box.scroll && isSidewaysScroll(box) === isSideways) {
      const [axis, scale] = isSideways
        ? (['x', place.scaleX] as const)
        : (['y', place.scaleY] as const);
      const size = isSideways ? 'width' : 'height';
      const before = box.scroll[axis];
      const after = Math.max(0, contentSizeOf(box)[size] - box[size] - before);
      // An inverted list moves its content the other way.
      back += scale < 0 ? before : after;
      forth += scale < 0 ? after : before;
    }
    if (box.scroll || box.props.overflow === 'hidden') clipTo(rangeOf(rect, isSideways));
  }
  clipTo(room);
  return Math.max(0, end - start);
}

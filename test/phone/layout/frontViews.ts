/** The views of the frontmost window in drawing order, with their places. */
import { type Box, isModalBox, modalsIn } from './box';
import { boxRect, contentPlaceOf, type Place, placeOf, type Rect, WINDOW_PLACE } from './places';

export interface FrontView {
  box: Box;
  rect: Rect;
  place: Place;
  /** The nearest one first. */
  ancestors: FrontView[];
}

/** Open modals take all touches, so only the last one counts. */
const frontWindow = (window: Box): Box => modalsIn(window).at(-1) ?? window;

/** A screen that stays mounted behind the current one is hidden in this way, and so is decoration. */
export const isHiddenFromReaders = ({ box }: FrontView) =>
  box.props.importantForAccessibility === 'no-hide-descendants';

export function frontViews(window: Box, isLeftOut: (view: FrontView) => boolean): FrontView[] {
  const found: FrontView[] = [];
  function add(box: Box, parent: Place, ancestors: FrontView[]) {
    const place = placeOf(box, parent);
    const view = { box, place, rect: boxRect(box, place), ancestors };
    if (Number(box.props.opacity ?? 1) === 0 || isLeftOut(view)) return;
    found.push(view);
    for (const child of inDrawingOrder(box.children)) {
      if (!isModalBox(child)) add(child, contentPlaceOf(box, place), [view, ...ancestors]);
    }
  }
  add(frontWindow(window), WINDOW_PLACE, []);
  return found;
}

const inDrawingOrder = (boxes: Box[]) =>
  [...boxes].sort((a, b) => Number(a.props.zIndex ?? 0) - Number(b.props.zIndex ?? 0));

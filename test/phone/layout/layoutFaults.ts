/** Finds what makes a screen unusable, whatever it looks like. Every journey fails on these. */
import { INSETS, WINDOW } from '../harness/standIn';
import { type Box, isFieldBox } from './box';
import { componentsOf, nameOfBox, textOfBox } from './describe';
import { type FrontView, frontViews, isHiddenFromReaders } from './frontViews';
import { heightOfRect, type Rect, widthOfRect } from './places';
import { reachableLength } from './reach';

export interface LayoutFault {
  text: string;
  rect: Rect;
}

/** The part of a control that is enough to see and to press it, in dp. */
const ENOUGH = 20;

export const isControl = (box: Box): boolean =>
  isFieldBox(box)
    ? box.props.editable !== false
    : Boolean(box.props.onClick) && box.props.accessible !== false;

function controlFault(view: FrontView, keyboardHeight: number): string | undefined {
  const { rect } = view;
  const isReachable = (room: { start: number; end: number }, isSideways: boolean) => {
    const length = isSideways ? widthOfRect(rect) : heightOfRect(rect);
    return reachableLength(view, room, isSideways) >= Math.min(length, ENOUGH) - 0.5;
  };
  if (!isReachable({ start: 0, end: WINDOW.width }, true)) return 'Outside the window, sideways';
  if (!isReachable({ start: 0, end: WINDOW.height }, false)) return 'Outside the window';
  const free = { start: INSETS.top, end: WINDOW.height - INSETS.bottom };
  if (!isReachable(free, false)) return "Under one of the system's bars";
  const top = WINDOW.height - keyboardHeight;
  // The keyboard covers the tab bar on purpose.
  const isNeeded = keyboardHeight > 0 && view.box.props.role !== 'tab';
  if (isNeeded && !isReachable({ start: INSETS.top, end: top }, false)) {
    return 'Under the keyboard';
  }
}

function faultOf(view: FrontView, keyboardHeight: number): string | undefined {
  const { box } = view;
  // The user closes the keyboard to get at a list again, but has to see the field while typing.
  const isInList = box.scroll || view.ancestors.some((outer) => outer.box.scroll);
  if (keyboardHeight && isInList && !isFieldBox(box)) return undefined;
  if (isControl(box)) return controlFault(view, keyboardHeight);
  if (box.paragraph && box.width < 1 && textOfBox(box).trim()) return 'A text without width';
  const isFilled = box.children.some(({ height, width }) => height > 1 && width > 1);
  const isTiny = box.height < ENOUGH || box.width < ENOUGH;
  if (box.scroll && isFilled && isTiny) return 'A list without room';
}

/** Judge only a screen that has come to rest. */
export function layoutFaults(window: Box, keyboardHeight: number): LayoutFault[] {
  return frontViews(window, isHiddenFromReaders).flatMap((view) => {
    const fault = faultOf(view, keyboardHeight);
    if (!fault) return [];
    const { rect, box } = view;
    const [left, top, right, bottom] = [rect.left, rect.top, rect.right, rect.bottom].map(
      Math.round,
    );
    const place = `from ${left}, ${top} to ${right}, ${bottom}`;
    return [{ text: `${fault}: "${nameOfBox(box)}" ${place} (${componentsOf(box)})`, rect }];
  });
}

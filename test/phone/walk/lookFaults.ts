/** Lists what a user would see as cut or covered, for a person to judge. */
import { WINDOW } from '../harness/standIn';
import { type Box, isFieldBox } from '../layout/box';
import { componentsOf, nameOfBox } from '../layout/describe';
import { type FrontView, frontViews, isHiddenFromReaders } from '../layout/frontViews';
import { type LayoutFault, layoutFaults } from '../layout/layoutFaults';
import {
  heightOfRect,
  intersection,
  isEmptyRect,
  type Rect,
  rectIn,
  widthOfRect,
} from '../layout/places';
import { widthOf } from '../layout/textPieces';
import { lineIndent, textTop } from './textHtml';

interface Letters {
  view: FrontView;
  rect: Rect;
}

const SLACK = 2;
/** Capital letters, and what most others have below the line, in units of the font size. */
const [ABOVE_LINE, BELOW_LINE] = [0.72, 0.12];

/** Decoration counts here, so only what fills most of a window is taken for another screen. */
const isHiddenScreen = (view: FrontView) =>
  isHiddenFromReaders(view) && view.box.height > WINDOW.height / 2;

/** The rectangles that the letters of each line fill. */
function lettersOf(view: FrontView): Letters[] {
  const { box, place } = view;
  return (box.paragraph?.lines ?? []).flatMap((line) => {
    const pieces = line.pieces.filter(({ text, inline }) => text.trim() && !inline);
    const [first, last] = [pieces[0], pieces.at(-1)];
    if (!first || !last) return [];
    const size = Math.max(...pieces.map(({ style }) => style.size)) / WINDOW.scale;
    // Messages end with blanks that keep room for the time.
    const lastWidth = widthOf({ ...last, text: last.text.trimEnd() }, WINDOW.scale);
    const letters = {
      x: box.padding.left + lineIndent(box, line) + first.x / WINDOW.scale,
      y: box.padding.top + textTop(box) + line.baseline / WINDOW.scale - ABOVE_LINE * size,
      width: (last.x + lastWidth - first.x) / WINDOW.scale,
      height: (ABOVE_LINE + BELOW_LINE) * size,
    };
    return [{ view, rect: rectIn(place, letters) }];
  });
}

/** Where the view can be seen. What is scrolled away can be brought back, so it counts as visible. */
function clipOf({ ancestors, box, rect }: FrontView, isNow: boolean): Rect {
  let clip: Rect = { left: -1e6, top: -1e6, right: 1e6, bottom: 1e6 };
  const boxes = isFieldBox(box) ? [{ box, rect }, ...ancestors] : ancestors;
  for (const { box: outer, rect: edge } of boxes) {
    if (outer.scroll && !isNow) return clip;
    if (outer.scroll || outer.props.overflow === 'hidden') clip = intersection(clip, edge);
  }
  return clip;
}

function textFaults(view: FrontView): string[] {
  const { paragraph, props } = view.box;
  if (!paragraph) return [];
  const faults: string[] = [];
  if (paragraph.isShortened) faults.push('shortened');
  if (paragraph.brokenWord) faults.push(`"${paragraph.brokenWord}" is broken`);
  const clip = clipOf(view, false);
  const lost = lettersOf(view).map(({ rect }) => {
    const seen = intersection(rect, clip);
    const width = isFieldBox(view.box) && props.text ? 0 : widthOfRect(rect) - widthOfRect(seen);
    return Math.max(width, heightOfRect(rect) - heightOfRect(seen));
  });
  if (Math.max(0, ...lost) > SLACK) faults.push(`clipped by ${Math.round(Math.max(...lost))} dp`);
  return faults;
}

const isOpaque = ({ props }: Box) => Number(props.backgroundColor ?? 0) >>> 24 > 230;

/** Texts that are drawn over each other, with nothing opaque in between. */
function overlaps(views: FrontView[]): LayoutFault[] {
  const letters = views.flatMap((view) =>
    lettersOf(view).map(({ rect }) => ({ view, rect: intersection(rect, clipOf(view, true)) })),
  );
  return letters.flatMap((under, index) => {
    const over = letters.slice(index + 1).find((other) => {
      if (other.view === under.view || other.view.ancestors.includes(under.view)) return false;
      const common = intersection(under.rect, other.rect);
      if (widthOfRect(common) <= SLACK || heightOfRect(common) <= SLACK) return false;
      const between = views.slice(views.indexOf(under.view) + 1, views.indexOf(other.view) + 1);
      return !between.some(
        ({ box, rect }) => isOpaque(box) && !isEmptyRect(intersection(rect, common)),
      );
    });
    if (!over) return [];
    return [
      { text: describe(under.view, `under "${nameOfBox(over.view.box)}"`), rect: under.rect },
    ];
  });
}

const describe = ({ box }: FrontView, fault: string) =>
  `${fault}: "${nameOfBox(box)}" (${componentsOf(box)})`;

export function lookFaults(window: Box, keyboardHeight: number): LayoutFault[] {
  const views = frontViews(window, isHiddenScreen);
  const cut = views.flatMap((view) =>
    textFaults(view).map((fault) => ({ text: describe(view, fault), rect: view.rect })),
  );
  return [...layoutFaults(window, keyboardHeight), ...cut, ...overlaps(views)];
}

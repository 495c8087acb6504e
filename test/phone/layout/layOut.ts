/** Lays out the committed tree of native views with Yoga, as React Native does on the phone. */
import Yoga, { Direction, Edge, Errata, MeasureMode, type Node } from 'yoga-layout';
import type { ShadowNode, ViewInstance } from '../harness/shadowNode';
import { WINDOW } from '../harness/standIn';
import type { Props } from '../harness/view';
import type { Box, Offset } from './box';
import { type TextIn, viewText } from './viewText';
import { applyStyle } from './yogaStyle';

export interface LayoutOptions {
  /** Shows a text in another language. */
  translate(text: string): string;
  /**
   * Keyed by the view's instance, not by its node, because a changed view gets a new node and its
   * scroll position has to outlast that.
   */
  scrollOffsets: WeakMap<ViewInstance, Offset>;
}

/** A view while Yoga works on it. */
interface Draft {
  view: ShadowNode;
  node: Node;
  children: Draft[];
  /**
   * Set only for the types in WITH_TEXT. It takes a width in physical pixels, infinite for no
   * limit, and serves twice: while Yoga measures, and in boxOf for the final lines.
   */
  textIn?: TextIn;
}

const WITH_TEXT = ['RCTText', 'RCTSelectableText', 'AndroidTextInput'];
/** Native code lays out what is inside these. */
const WITHOUT_LAYOUT = /^(RNSVG|RCTImage|AndroidSwitch|AndroidProgressBar)/;
const SWITCH_SIZE = { width: 47, height: 27 };
/** What Android's theme puts around the text of a field whose style doesn't set that side. */
const FIELD_PADDING = [
  { side: 'Start', size: 4, otherNames: ['', 'Left', 'Horizontal'] },
  { side: 'End', size: 4, otherNames: ['', 'Right', 'Horizontal'] },
  { side: 'Top', size: 10, otherNames: ['', 'Vertical'] },
  { side: 'Bottom', size: 11, otherNames: ['', 'Vertical'] },
];

const config = Yoga.Config.create();
// Keeps Yoga's older behaviours that differ from the web's flexbox. The scale factor on the next
// line makes Yoga round places and sizes to whole physical pixels.
config.setErrata(Errata.All);
config.setPointScaleFactor(WINDOW.scale);

function styleOf({ type, props }: ShadowNode): Props {
  // The position is absolute so that an open modal takes no room from its siblings. The modal's
  // own props play no part in its layout.
  if (type === 'RCTModalHostView') return { position: 'absolute', ...sizeOfWindow() };
  if (type !== 'AndroidTextInput') return props;
  // A side gets the theme's padding only if none of its names is set. With `paddingHorizontal:
  // 12`, Start and End are left alone, while Top still gets 10 and Bottom 11. A padding of 0
  // counts as set.
  const missing = FIELD_PADDING.filter(({ side, otherNames }) =>
    [side, ...otherNames].every((name) => props[`padding${name}`] == null),
  );
  return {
    ...props,
    ...Object.fromEntries(missing.map(({ side, size }) => [`padding${side}`, size])),
  };
}

const sizeOfWindow = () => ({ width: WINDOW.width, height: WINDOW.height });

/** Texts are measured in whole pixels. */
function measureText(node: Node, textIn: TextIn) {
  // Yoga asks and is answered in dp, but texts are laid out in pixels. At a scale of 2, an offer
  // of at most 100 dp becomes 200 pixels; a text that needs 150 of them answers 75 dp, and one
  // that needs more than 200 is held to 100 dp.
  node.setMeasureFunc((width, widthMode, height, heightMode) => {
    const isFree = widthMode === MeasureMode.Undefined;
    const text = textIn(isFree ? Number.POSITIVE_INFINITY : width * WINDOW.scale);
    const lengthIn = (needed: number, room: number, mode: MeasureMode) => {
      if (mode === MeasureMode.Exactly) return room;
      return mode === MeasureMode.AtMost ? Math.min(needed, room) : needed;
    };
    return {
      width: lengthIn(text.width / WINDOW.scale, width, widthMode),
      height: lengthIn(text.height / WINDOW.scale, height, heightMode),
    };
  });
}

type KnownText = Pick<LayoutOptions, 'translate'> & { fontScale: number; textIn: TextIn };
/** A view that changes gets a new node, so a node's text is laid out only once for each width. */
const knownTexts = new WeakMap<ShadowNode, KnownText>();

function textOfView(view: ShadowNode, options: LayoutOptions): TextIn {
  const { translate } = options;
  const { fontScale } = WINDOW;
  const known = knownTexts.get(view);
  // The function is compared by identity, so a caller that passes a new `translate` each time has
  // its texts laid out anew. The font scale is compared because it can change while the node stays
  // the same.
  if (known?.translate === translate && known.fontScale === fontScale) return known.textIn;
  const layOutInline = (inline: ShadowNode) => layOutAlone(inline, options);
  const textIn = viewText(view, { translate, layOutInline });
  knownTexts.set(view, { translate, fontScale, textIn });
  return textIn;
}

function draftOf(view: ShadowNode, options: LayoutOptions): Draft {
  const node = Yoga.Node.create(config);
  applyStyle(node, styleOf(view));
  const draft: Draft = { view, node, children: [] };
  if (WITH_TEXT.includes(view.type)) {
    draft.textIn = textOfView(view, options);
    measureText(node, draft.textIn);
  } else if (view.type === 'AndroidSwitch') {
    // A Yoga node with a measure function can't have children, so each view gets either the one or
    // the other.
    node.setMeasureFunc(() => SWITCH_SIZE);
  } else if (!WITHOUT_LAYOUT.test(view.type)) {
    // Hidden children are inserted too, which keeps the drafts and Yoga's children in the same
    // order. Only boxOf drops them.
    draft.children = view.children.map((child) => draftOf(child, options));
    for (const [index, child] of draft.children.entries()) node.insertChild(child.node, index);
  }
  return draft;
}

/** What an image or drawing holds has no place of its own. */
const unplaced = (view: ShadowNode): Box => ({
  ...view,
  ...{ x: 0, y: 0, width: 0, height: 0, padding: { left: 0, top: 0, right: 0, bottom: 0 } },
  children: view.children.map(unplaced),
});

/**
 * Turns the views inside a text into children of its box. A view stands with its bottom on the
 * baseline: with a top padding of 10, a baseline at 40 pixels, a scale of 2 and a height of 12, y
 * is 10 + 20 - 12 = 18. This place replaces the one from the view's own layout, where it was the
 * root.
 */
function placeInlineViews({ paragraph, padding }: Box): Box[] {
  return paragraph!.lines.flatMap(({ pieces, baseline }) =>
    pieces.flatMap(({ inline, x }) => {
      if (!inline) return [];
      const y = padding.top + baseline / WINDOW.scale - inline.height;
      return [{ ...inline, x: padding.left + x / WINDOW.scale, y }];
    }),
  );
}

function boxOf({ view, node, children, textIn }: Draft, options: LayoutOptions): Box {
  const { left: x, top: y, width, height } = node.getComputedLayout();
  const inset = (edge: Edge) => node.getComputedPadding(edge) + node.getComputedBorder(edge);
  const box: Box = { ...unplaced({ ...view, children: [] }), x, y, width, height };
  if (textIn) {
    box.padding = {
      left: inset(Edge.Left),
      top: inset(Edge.Top),
      right: inset(Edge.Right),
      bottom: inset(Edge.Bottom),
    };
    // Padding and border can be wider than the view itself; the room is then 0 and not negative.
    const room = Math.max(0, width - box.padding.left - box.padding.right);
    // One pixel more, because Yoga rounds the width that the text has asked for.
    box.paragraph = textIn(room * WINDOW.scale + 1);
    box.children = placeInlineViews(box);
  } else if (WITHOUT_LAYOUT.test(view.type)) {
    box.children = view.children.map(unplaced);
  } else {
    // A child with `display: 'none'` disappears with all that it holds, so later steps never meet
    // it.
    const shown = children.filter((child) => child.view.props.display !== 'none');
    box.children = shown.map((child) => boxOf(child, options));
  }
  if (/ScrollView$/.test(view.type)) {
    // Every scroll view gets an offset, even an unscrolled one, because other code tells scroll
    // views by the presence of `scroll`.
    box.scroll = options.scrollOffsets.get(view.instance) ?? { x: 0, y: 0 };
  }
  return box;
}

/**
 * Serves both the window and each view inside a text, with no limit from outside: the size comes
 * from the root's style or its content. Yoga's nodes aren't garbage collected, so they are freed
 * here, but only after boxOf has read its numbers from them.
 */
function layOutAlone(view: ShadowNode, options: LayoutOptions): Box {
  const draft = draftOf(view, options);
  draft.node.calculateLayout(undefined, undefined, Direction.LTR);
  const box = boxOf(draft, options);
  draft.node.freeRecursive();
  return box;
}

/** Lays out the whole window. Modals fill it too. */
export function layOutWindow(children: ShadowNode[], options: LayoutOptions): Box {
  const instance = { fiber: {} };
  return layOutAlone(
    { tag: 0, type: 'Window', props: sizeOfWindow(), children, instance },
    options,
  );
}

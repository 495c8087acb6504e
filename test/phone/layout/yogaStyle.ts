/** Hands a view's styles to Yoga, React Native's own layout engine. */
import {
  Align,
  BoxSizing,
  Display,
  Edge,
  FlexDirection,
  Gutter,
  Justify,
  type Node,
  Overflow,
  PositionType,
  Wrap,
} from 'yoga-layout';
import type { Props } from '../harness/view';

/**
 * The type covers numbers and percentages, but `applyStyle` casts any string to it, so words such
 * as 'auto' or 'row' get here too.
 */
type Length = number | `${number}%`;

/**
 * One table serves `alignContent`, `alignItems` and `alignSelf`. It doesn't check which of the
 * three a word belongs to.
 */
const ALIGN = {
  auto: Align.Auto,
  stretch: Align.Stretch,
  baseline: Align.Baseline,
  center: Align.Center,
  'flex-start': Align.FlexStart,
  'flex-end': Align.FlexEnd,
  'space-between': Align.SpaceBetween,
  'space-around': Align.SpaceAround,
  'space-evenly': Align.SpaceEvenly,
};
const JUSTIFY = {
  center: Justify.Center,
  'flex-start': Justify.FlexStart,
  'flex-end': Justify.FlexEnd,
  'space-between': Justify.SpaceBetween,
  'space-around': Justify.SpaceAround,
  'space-evenly': Justify.SpaceEvenly,
};
const DIRECTION = {
  row: FlexDirection.Row,
  column: FlexDirection.Column,
  'row-reverse': FlexDirection.RowReverse,
  'column-reverse': FlexDirection.ColumnReverse,
};
const WRAP = { wrap: Wrap.Wrap, nowrap: Wrap.NoWrap, 'wrap-reverse': Wrap.WrapReverse };
const POSITION = {
  absolute: PositionType.Absolute,
  relative: PositionType.Relative,
  static: PositionType.Static,
};
const DISPLAY = { flex: Display.Flex, none: Display.None, contents: Display.Contents };
const OVERFLOW = { visible: Overflow.Visible, hidden: Overflow.Hidden, scroll: Overflow.Scroll };
const BOX_SIZING = { 'border-box': BoxSizing.BorderBox, 'content-box': BoxSizing.ContentBox };

type Apply = (node: Node, value: Length) => void;

/**
 * Makes a setter that first looks the word up in its table. An unknown word leaves the node as it
 * was.
 */
const keyword =
  (values: Record<string, number>, apply: (node: Node, value: number) => void): Apply =>
  (node, value) => {
    const known = values[value];
    // The comparison with undefined matters because Yoga's enums start at 0: a test for truth
    // would drop 'column', which is `FlexDirection.Column`, 0.
    if (known !== undefined) apply(node, known);
  };

const KEYWORDS: Record<string, Apply> = {
  alignContent: keyword(ALIGN, (node, value) => node.setAlignContent(value)),
  alignItems: keyword(ALIGN, (node, value) => node.setAlignItems(value)),
  alignSelf: keyword(ALIGN, (node, value) => node.setAlignSelf(value)),
  justifyContent: keyword(JUSTIFY, (node, value) => node.setJustifyContent(value)),
  flexDirection: keyword(DIRECTION, (node, value) => node.setFlexDirection(value)),
  flexWrap: keyword(WRAP, (node, value) => node.setFlexWrap(value)),
  position: keyword(POSITION, (node, value) => node.setPositionType(value)),
  display: keyword(DISPLAY, (node, value) => node.setDisplay(value)),
  overflow: keyword(OVERFLOW, (node, value) => node.setOverflow(value)),
  boxSizing: keyword(BOX_SIZING, (node, value) => node.setBoxSizing(value)),
};

/**
 * Sizes and gaps go to Yoga as they are, so percentages keep their meaning there. The flex factors
 * have no percentages and are turned into numbers, so '1' works like 1.
 */
const LENGTHS: Record<string, Apply> = {
  flex: (node, value) => node.setFlex(Number(value)),
  flexGrow: (node, value) => node.setFlexGrow(Number(value)),
  flexShrink: (node, value) => node.setFlexShrink(Number(value)),
  flexBasis: (node, value) => node.setFlexBasis(value),
  width: (node, value) => node.setWidth(value),
  height: (node, value) => node.setHeight(value),
  minWidth: (node, value) => node.setMinWidth(value),
  minHeight: (node, value) => node.setMinHeight(value),
  maxWidth: (node, value) => node.setMaxWidth(value),
  maxHeight: (node, value) => node.setMaxHeight(value),
  gap: (node, value) => void node.setGap(Gutter.All, value),
  rowGap: (node, value) => void node.setGap(Gutter.Row, value),
  columnGap: (node, value) => void node.setGap(Gutter.Column, value),
  aspectRatio: (node, value) => node.setAspectRatio(ratioOf(value)),
};

/** By the end of the style's name. Yoga itself prefers the more specific edges. */
const SIDES: Record<string, Edge> = {
  '': Edge.All,
  Horizontal: Edge.Horizontal,
  Vertical: Edge.Vertical,
  Left: Edge.Left,
  Top: Edge.Top,
  Right: Edge.Right,
  Bottom: Edge.Bottom,
  Start: Edge.Start,
  End: Edge.End,
  Inline: Edge.Horizontal,
  InlineStart: Edge.Start,
  InlineEnd: Edge.End,
  Block: Edge.Vertical,
};
/**
 * These names share no prefix with a side at the end, as margins and paddings do, so they need a
 * table of their own.
 */
const OFFSETS: Record<string, Edge> = {
  inset: Edge.All,
  insetInline: Edge.Horizontal,
  insetBlock: Edge.Vertical,
  left: Edge.Left,
  top: Edge.Top,
  right: Edge.Right,
  bottom: Edge.Bottom,
  start: Edge.Start,
  end: Edge.End,
};

/**
 * Takes a number or a fraction in a string: '16/9' gives 16 / 9, about 1.78. A plain 1.5 has no
 * second part, so the height stays 1 and the ratio is 1.5.
 */
function ratioOf(value: number | string): number {
  const [width = 1, height = 1] = String(value).split('/').map(Number);
  return width / height;
}

/**
 * Three styles come from each side: 'Left' gives `marginLeft`, `paddingLeft` and
 * `borderLeftWidth`, and the empty side gives `margin`, `padding` and `borderWidth`. Borders have
 * no percentages, hence the conversion to a number.
 */
const sideStyles = Object.entries(SIDES).flatMap(([side, edge]): [string, Apply][] => [
  [`margin${side}`, (node, value) => node.setMargin(edge, value)],
  [`padding${side}`, (node, value) => node.setPadding(edge, value)],
  [`border${side}Width`, (node, value) => node.setBorder(edge, Number(value))],
]);
const offsetStyles = Object.entries(OFFSETS).map(([name, edge]): [string, Apply] => [
  name,
  (node, value) => node.setPosition(edge, value),
]);

/** By the name of the style. Yoga doesn't mind the order. */
const STYLES = new Map<string, Apply>([
  ...Object.entries(KEYWORDS),
  ...Object.entries(LENGTHS),
  ...sideStyles,
  ...offsetStyles,
]);

/**
 * Sets only what `props` contains and resets nothing. A node that is used again keeps any earlier
 * value whose style has since gone.
 */
export function applyStyle(node: Node, props: Props) {
  for (const name in props) {
    const value = props[name];
    // The test is on the type, so a 0 is still applied, while null, undefined, booleans, lists and
    // objects are skipped.
    if (typeof value !== 'number' && typeof value !== 'string') continue;
    // Styles that don't affect the layout, such as colours, have no entry and are passed over.
    STYLES.get(name)?.(node, value as Length);
  }
  // A transformed view is what its absolutely placed descendants are measured against, even if its
  // own position is static. `transform` is normally a list, which the loop skips, so it is handled
  // here.
  if (props.transform) node.setAlwaysFormsContainingBlock(true);
}

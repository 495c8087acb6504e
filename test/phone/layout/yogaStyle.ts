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

type Length = number | `${number}%`;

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

type Keywords = [values: Record<string, number>, apply: (node: Node, value: number) => void];

const KEYWORDS: Record<string, Keywords> = {
  alignContent: [ALIGN, (node, value) => node.setAlignContent(value)],
  alignItems: [ALIGN, (node, value) => node.setAlignItems(value)],
  alignSelf: [ALIGN, (node, value) => node.setAlignSelf(value)],
  justifyContent: [JUSTIFY, (node, value) => node.setJustifyContent(value)],
  flexDirection: [DIRECTION, (node, value) => node.setFlexDirection(value)],
  flexWrap: [WRAP, (node, value) => node.setFlexWrap(value)],
  position: [POSITION, (node, value) => node.setPositionType(value)],
  display: [DISPLAY, (node, value) => node.setDisplay(value)],
  overflow: [OVERFLOW, (node, value) => node.setOverflow(value)],
  boxSizing: [BOX_SIZING, (node, value) => node.setBoxSizing(value)],
};

const LENGTHS: Record<string, (node: Node, value: Length) => void> = {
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

function ratioOf(value: number | string): number {
  const [width = 1, height = 1] = String(value).split('/').map(Number);
  return width / height;
}

export function applyStyle(node: Node, props: Props) {
  const withLength = (name: string, apply: (value: Length) => void) => {
    const value = props[name];
    if (typeof value === 'number' || typeof value === 'string') apply(value as Length);
  };
  for (const [name, [values, apply]] of Object.entries(KEYWORDS)) {
    const value = values[String(props[name])];
    if (value !== undefined) apply(node, value);
  }
  for (const [name, apply] of Object.entries(LENGTHS)) {
    withLength(name, (value) => apply(node, value));
  }
  for (const [side, edge] of Object.entries(SIDES)) {
    withLength(`margin${side}`, (value) => node.setMargin(edge, value));
    withLength(`padding${side}`, (value) => node.setPadding(edge, value));
    withLength(`border${side}Width`, (value) => node.setBorder(edge, Number(value)));
  }
  for (const [name, edge] of Object.entries(OFFSETS)) {
    withLength(name, (value) => node.setPosition(edge, value));
  }
  if (props.transform) node.setAlwaysFormsContainingBlock(true);
}

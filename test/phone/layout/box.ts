/** A laid-out view. Sizes and places are in density-independent pixels (dp). */
import type { ShadowNode } from '../harness/shadowNode';
import type { Paragraph } from './paragraph';

export interface Offset {
  x: number;
  y: number;
}

export interface Box extends Omit<ShadowNode, 'children'> {
  /** The place within the parent, before any transform. */
  x: number;
  y: number;
  width: number;
  height: number;
  children: Box[];
  /** Padding and border of a view with a text. */
  padding: { left: number; top: number; right: number; bottom: number };
  paragraph?: Paragraph;
  /** How far a scroll view is scrolled. Other views have none. */
  scroll?: Offset;
}

export const isSidewaysScroll = ({ type }: Box) => type === 'AndroidHorizontalScrollView';

export const isModalBox = ({ type }: Box) => type === 'RCTModalHostView';
export const isFieldBox = ({ type }: Box) => type === 'AndroidTextInput';

/** Open modals, the frontmost last. Each has a window of its own. */
export const modalsIn = (box: Box): Box[] =>
  box.children.flatMap((child) => [...(isModalBox(child) ? [child] : []), ...modalsIn(child)]);

/** The nodes that React builds for native views. Any change replaces a node by a clone. */
import type { Props } from './view';

/** The part of React's fiber that holds a view's props and configuration. */
export interface Fiber {
  stateNode?: {
    canonical?: { currentProps: Props; viewConfig: { validAttributes: { style?: object } } };
  };
  /** The fiber of the component around this one. */
  return?: Fiber;
  /** The component, unless the fiber stands for a native view. */
  type?: unknown;
}

/** What all clones of a node share: it stands for the view itself. */
export interface ViewInstance {
  fiber: Fiber;
  canonical?: NonNullable<Fiber['stateNode']>['canonical'];
}

export interface ShadowNode {
  tag: number;
  type: string;
  props: Props;
  children: ShadowNode[];
  instance: ViewInstance;
}

const clone = (node: ShadowNode, props?: Props, children = node.children): ShadowNode => ({
  ...node,
  props: { ...node.props, ...props },
  children: [...children],
});

/** The renderer's operations that only build nodes. */
export const nodeOperations = {
  createNode: (tag: number, type: string, _root: number, props: Props, fiber: Fiber) =>
    clone({ tag, type, props, children: [], instance: { fiber } }),
  cloneNodeWithNewProps: (node: ShadowNode, props: Props) => clone(node, props),
  cloneNodeWithNewChildren: (node: ShadowNode, children: ShadowNode[] = []) =>
    clone(node, undefined, children),
  cloneNodeWithNewChildrenAndProps: (node: ShadowNode, ...rest: [Props] | [ShadowNode[], Props]) =>
    rest.length === 1 ? clone(node, rest[0], []) : clone(node, rest[1], rest[0]),
  appendChild: (parent: ShadowNode, child: ShadowNode) => void parent.children.push(child),
  createChildSet: (): ShadowNode[] => [],
  appendChildToSet: (set: ShadowNode[], child: ShadowNode) => void set.push(child),
};

export const textOf = (node: ShadowNode): string =>
  node.type === 'RCTRawText' ? String(node.props.text) : node.children.map(textOf).join('');

/** Remembered, because React detaches the fiber when the view unmounts. */
export function canonicalOf({ instance }: ShadowNode) {
  instance.canonical ??= instance.fiber.stateNode?.canonical;
  return instance.canonical;
}

/**
 * The native side of React Native's renderer: it keeps the committed tree as plain nodes and sends
 * events back. Nothing is laid out or drawn, so all sizes are made up.
 */
import { type Host, type NativeView, WINDOW } from './standIn';
import type { Props, View } from './view';
import { viewFaults } from './viewFaults';

/** The part of React's fiber that holds a view's props and configuration. */
interface Fiber {
  stateNode?: {
    canonical?: { currentProps: Props; viewConfig: { validAttributes: { style?: object } } };
  };
}

interface ShadowNode {
  tag: number;
  type: string;
  props: Props;
  children: ShadowNode[];
  /** Shared by all clones of a node. */
  instance: { fiber: Fiber; canonical?: NonNullable<Fiber['stateNode']>['canonical'] };
}

type EventHandler = (fiber: Fiber, event: string, payload: object) => void;
type Measured = (...numbers: number[]) => void;

const PRIORITY = { default: 0, discrete: 1, continuous: 2, idle: 3 };
const LIST_ROW_HEIGHT = 60;

const clone = (node: ShadowNode, props?: Props, children = node.children): ShadowNode => ({
  ...node,
  props: { ...node.props, ...props },
  children: [...children],
});

const textOf = (node: ShadowNode): string =>
  node.type === 'RCTRawText' ? String(node.props.text) : node.children.map(textOf).join('');

/** Remembered, because React detaches the fiber when the view unmounts. */
function canonicalOf({ instance }: ShadowNode) {
  instance.canonical ??= instance.fiber.stateNode?.canonical;
  return instance.canonical;
}

const flatten = (style: unknown): Props =>
  Array.isArray(style) ? Object.assign({}, ...style.map(flatten)) : (style as Props) || {};

/** The operations that only build nodes. */
const nodeOperations = {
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

/** Every view claims to fill the window. */
const layoutOperations = {
  measure: (_node: ShadowNode, done: Measured) => done(0, 0, WINDOW.width, WINDOW.height, 0, 0),
  measureInWindow: (_node: ShadowNode, done: Measured) => done(0, 0, WINDOW.width, WINDOW.height),
  measureLayout: (_node: ShadowNode, _relativeTo: ShadowNode, _fail: unknown, done: Measured) =>
    done(0, 0, WINDOW.width, WINDOW.height),
  getBoundingClientRect: () => [0, 0, WINDOW.width, WINDOW.height],
  configureNextLayoutAnimation() {},
  setNativeProps() {},
};

function madeUpLayout({ ancestors }: View) {
  const isListRow = ancestors[1]?.type === 'RCTScrollView';
  return { x: 0, y: 0, width: WINDOW.width, height: isListRow ? LIST_ROW_HEIGHT : WINDOW.height };
}

export function createViewTree(
  nativeViews: Record<string, NativeView>,
  later: Host['later'],
  reportFault: (text: string) => void,
) {
  let roots: ShadowNode[] = [];
  let handleEvent: EventHandler | undefined;
  let priority = PRIORITY.default;
  const mounted = new WeakSet<ShadowNode['instance']>();
  const laidOut = new WeakSet<ShadowNode['instance']>();
  const checked = new WeakSet<ShadowNode>();

  function viewOf(node: ShadowNode, ancestors: View[]): View {
    const props = () => canonicalOf(node)?.currentProps ?? node.props;
    return {
      type: node.type,
      tag: node.tag,
      ancestors,
      get props() {
        return props();
      },
      get style() {
        return flatten(props().style);
      },
      get text() {
        return textOf(node);
      },
      dispatch(event, payload) {
        priority = PRIORITY.discrete;
        try {
          handleEvent?.(node.instance.fiber, event, { target: node.tag, ...payload });
        } finally {
          priority = PRIORITY.default;
        }
      },
      emit(handler, nativeEvent = {}) {
        const listener = props()[handler] as ((event: object) => void) | undefined;
        listener?.({ nativeEvent, persist() {} });
      },
    };
  }

  function* walk(nodes = roots, ancestors: View[] = []): Generator<[ShadowNode, View]> {
    for (const node of nodes) {
      if (node.props.display === 'none') continue;
      const view = viewOf(node, ancestors);
      yield [node, view];
      yield* walk(node.children, [view, ...ancestors]);
    }
  }

  const isFirstTime = <T extends object>(seen: WeakSet<T>, item: T) =>
    !seen.has(item) && Boolean(seen.add(item));

  function completeRoot(_rootTag: number, children: ShadowNode[]) {
    roots = children;
    for (const [node, view] of walk()) {
      if (!isFirstTime(checked, node)) continue;
      const knownStyles = canonicalOf(node)?.viewConfig.validAttributes.style;
      for (const fault of viewFaults(view, knownStyles)) reportFault(fault);
      const { onMount } = nativeViews[node.type] ?? {};
      if (onMount && isFirstTime(mounted, node.instance)) later(() => onMount(view));
      if (node.props.onLayout && isFirstTime(laidOut, node.instance)) {
        later(() => view.dispatch('topLayout', { layout: madeUpLayout(view) }));
      }
    }
  }

  const uiManager = {
    ...nodeOperations,
    ...layoutOperations,
    completeRoot,
    registerEventHandler(handler: EventHandler) {
      handleEvent = handler;
    },
    dispatchCommand: (node: ShadowNode, command: string, values: unknown[]) =>
      later(() => nativeViews[node.type]?.onCommand?.(viewOf(node, []), command, values)),
    findShadowNodeByTag_DEPRECATED: (tag: number) =>
      [...walk()].find(([node]) => node.tag === tag)?.[0],
    setIsJSResponder() {},
    sendAccessibilityEvent() {},
    unstable_DefaultEventPriority: PRIORITY.default,
    unstable_DiscreteEventPriority: PRIORITY.discrete,
    unstable_ContinuousEventPriority: PRIORITY.continuous,
    unstable_IdleEventPriority: PRIORITY.idle,
    unstable_getCurrentEventPriority: () => priority,
  };

  return {
    uiManager,
    /** The module behind the methods of a view's ref. */
    dom: { ...layoutOperations, linkRootNode: () => ({}) },
    /** In drawing order, so the frontmost view is the last. */
    views: () => Array.from(walk(), ([, view]) => view),
  };
}

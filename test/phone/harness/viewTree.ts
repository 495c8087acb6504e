/**
 * The native side of React Native's renderer: it keeps the committed tree as plain nodes, has it
 * laid out, and sends events back.
 */
import { createLiveLayout } from '../layout/liveLayout';
import { canonicalOf, type Fiber, nodeOperations, type ShadowNode, textOf } from './shadowNode';
import type { Host, NativeView } from './standIn';
import type { Props, View } from './view';
import { viewFaults, wrapFaults } from './viewFaults';

type EventHandler = (fiber: Fiber, event: string, payload: object) => void;

const PRIORITY = { default: 0, discrete: 1, continuous: 2, idle: 3 };

/**
 * Nested arrays are resolved first, later entries win, and a falsy entry counts as empty: `[{ top:
 * 1 }, false, [{ top: 2 }]]` gives `{ top: 2 }`.
 */
const flatten = (style: unknown): Props =>
  Array.isArray(style) ? Object.assign({}, ...style.map(flatten)) : (style as Props) || {};

export function createViewTree(
  nativeViews: Record<string, NativeView>,
  later: Host['later'],
  reportFault: (text: string) => void,
) {
  let roots: ShadowNode[] = [];
  let handleEvent: EventHandler | undefined;
  let priority = PRIORITY.default;
  // Keyed by instance and not by node, because an update replaces the node of a view, and
  // `onMount` must not run again for it.
  const mounted = new WeakSet<ShadowNode['instance']>();
  const checked = new WeakSet<ShadowNode>();

  function viewOf(node: ShadowNode, ancestors: View[]): View {
    // Looked up at each access, so that a view that a journey holds on to shows what React has
    // rendered since.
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
        // The renderer asks for the priority while the handler runs. It must be back at the
        // default afterwards, even if the handler throws, or later updates would pass for user
        // input.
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

  // Yields a parent before its children and leaves out a hidden node with all that is in it. For C
  // in B in A, the ancestors of C are `[B, A]`.
  function* walk(nodes = roots, ancestors: View[] = []): Generator<[ShadowNode, View]> {
    for (const node of nodes) {
      if (node.props.display === 'none') continue;
      const view = viewOf(node, ancestors);
      yield [node, view];
      yield* walk(node.children, [view, ...ancestors]);
    }
  }

  // Asking also records the item, so a second call for the same one returns false.
  const isFirstTime = <T extends object>(seen: WeakSet<T>, item: T) =>
    !seen.has(item) && Boolean(seen.add(item));

  function completeRoot(_rootTag: number, children: ShadowNode[]) {
    roots = children;
    for (const [node, view] of walk()) {
      // A node that stays from one commit to the next is checked once, so its faults aren't
      // reported again.
      if (!isFirstTime(checked, node)) continue;
      const knownStyles = canonicalOf(node)?.viewConfig.validAttributes.style;
      for (const fault of viewFaults(view, knownStyles)) reportFault(fault);
      for (const fault of wrapFaults(node)) reportFault(fault);
      const { onMount } = nativeViews[node.type] ?? {};
      if (onMount && isFirstTime(mounted, node.instance)) later(() => onMount(view));
    }
    layout.changed();
  }

  // Takes a function, since each commit puts another array into `roots`.
  const layout = createLiveLayout(() => roots, walk, later, reportFault);

  const styleOperations = {
    /** Animations that run in JavaScript set their styles in this way. */
    setNativeProps({ instance }: ShadowNode, props: Props) {
      // No render takes place, so the props go straight into the committed node. It is found by
      // its instance, as the caller may hold an older copy of the node.
      for (const [node] of walk()) if (node.instance === instance) Object.assign(node.props, props);
      layout.changed();
    },
    configureNextLayoutAnimation() {},
  };

  const uiManager = {
    ...nodeOperations,
    ...layout.operations,
    ...styleOperations,
    completeRoot,
    registerEventHandler(handler: EventHandler) {
      handleEvent = handler;
    },
    dispatchCommand: (node: ShadowNode, command: string, values: unknown[]) =>
      later(() => {
        // The path to the node isn't looked up here, so a command handler can't rely on
        // `view.ancestors`.
        const view = viewOf(node, []);
        layout.command(node, view, command, values);
        nativeViews[node.type]?.onCommand?.(view, command, values);
      }),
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
    dom: { ...layout.operations, ...styleOperations, linkRootNode: () => ({}) },
    layout,
    /** In drawing order, so the frontmost view is the last. */
    views: () => Array.from(walk(), ([, view]) => view),
  };
}

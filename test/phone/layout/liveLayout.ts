/**
 * The sizes and places of the running app's views. It answers the app's questions about them, and
 * sends layout events about every change.
 */
import { isDeepStrictEqual } from 'node:util';
import type { ShadowNode, ViewInstance } from '../harness/shadowNode';
import { WINDOW } from '../harness/standIn';
import type { View } from '../harness/view';
import { type Box, isSidewaysScroll, type Offset } from './box';
import { componentsOf } from './describe';
import { type LayoutOptions, layOutWindow } from './layOut';
import {
  boxRect,
  contentPlaceOf,
  contentSizeOf,
  heightOfRect,
  type Place,
  placeOf,
  type Rect,
  WINDOW_PLACE,
  widthOfRect,
} from './places';

type Measured = (...numbers: number[]) => void;
interface Placed {
  box: Box;
  rect: Rect;
}

/** Animations and answers of the server change a size too, but far less often in one step. */
const MAX_CHANGES = 100;
const NOWHERE: Rect = { left: 0, top: 0, right: 0, bottom: 0 };

export type LiveLayout = ReturnType<typeof createLiveLayout>;

export function createLiveLayout(
  roots: () => ShadowNode[],
  views: () => Iterable<[ShadowNode, View]>,
  later: (callback: () => void) => void,
  reportFault: (text: string) => void,
) {
  const scrollOffsets = new WeakMap<ViewInstance, Offset>();
  const options: LayoutOptions = { translate: (text) => text, scrollOffsets };
  const placed = new Map<ViewInstance, Placed>();
  let window: Box | undefined;
  let windowSize = { ...WINDOW };
  let isEventPending = false;
  const reported = new WeakMap<ViewInstance, string>();
  let changes = new Map<ViewInstance, number>();

  function place(box: Box, parent: Place) {
    const own = placeOf(box, parent);
    placed.set(box.instance, { box, rect: boxRect(box, own) });
    for (const child of box.children) place(child, contentPlaceOf(box, own));
  }

  function current(): Box {
    // The phones of a journey share one window size, so another phone may have changed it.
    if (window && !isDeepStrictEqual(windowSize, WINDOW)) changed();
    if (!window) {
      windowSize = { ...WINDOW };
      window = layOutWindow(roots(), options);
      placed.clear();
      place(window, WINDOW_PLACE);
    }
    return window;
  }

  function find({ instance }: ShadowNode): Placed | undefined {
    current();
    return placed.get(instance);
  }

  function changed() {
    window = undefined;
    if (isEventPending) return;
    isEventPending = true;
    later(sendEvents);
  }

  /** The app may answer with a new commit, which leads here again. */
  function sendEvents() {
    isEventPending = false;
    for (const [node, view] of [...views()]) {
      const found = find(node);
      if (!found) continue;
      if (node.props.onLayout) sendLayout(found.box, view);
      // Less content may leave the list scrolled too far.
      const { scroll } = found.box;
      if (scroll?.x || scroll?.y) scrollTo(node, view, scroll);
    }
  }

  function sendLayout(box: Box, view: View) {
    const { instance, x, y, width, height } = box;
    const layout = { x, y, width, height };
    const text = JSON.stringify(layout);
    if (reported.get(instance) === text) return;
    reported.set(instance, text);
    const count = (changes.get(instance) ?? 0) + 1;
    changes.set(instance, count);
    // The event is left out then, because the app would never become idle.
    if (count > MAX_CHANGES) {
      const place = `${componentsOf(box)}, now ${text}`;
      return reportFault(`The layout never comes to rest: ${count} changes in a row of ${place}`);
    }
    view.dispatch('topLayout', { layout });
  }

  function scrollTo(node: ShadowNode, view: View, { x, y }: Offset) {
    const box = find(node)?.box;
    if (!box?.scroll) return;
    const contentSize = contentSizeOf(box);
    const contentOffset = {
      x: Math.max(0, Math.min(x, contentSize.width - box.width)),
      y: Math.max(0, Math.min(y, contentSize.height - box.height)),
    };
    if (box.scroll.x === contentOffset.x && box.scroll.y === contentOffset.y) return;
    scrollOffsets.set(node.instance, contentOffset);
    window = undefined;
    const layoutMeasurement = { width: box.width, height: box.height };
    const state = { contentOffset, contentSize, layoutMeasurement, contentInset: {} };
    // As on Android, scrolling by a command doesn't end a touch.
    const event = { ...state, velocity: { x: 0, y: 0 }, responderIgnoreScroll: true };
    later(() => view.dispatch('topScroll', event));
  }

  const measureInWindow = (node: ShadowNode) => {
    const rect = find(node)?.rect ?? NOWHERE;
    return [rect.left, rect.top, widthOfRect(rect), heightOfRect(rect)] as const;
  };

  return {
    options,
    changed,
    /** The latest layout of the whole window. */
    window: current,
    /** Begins a new step of the journey: what changed before it doesn't count any more. */
    startStep() {
      changes = new Map();
    },
    /** Commands of scroll views; others do nothing. */
    command(node: ShadowNode, view: View, command: string, [x, y]: unknown[]) {
      if (command === 'scrollTo') scrollTo(node, view, { x: Number(x), y: Number(y) });
      const box = command === 'scrollToEnd' && find(node)?.box;
      if (!box) return;
      const end = Number.MAX_SAFE_INTEGER;
      scrollTo(node, view, isSidewaysScroll(box) ? { x: end, y: 0 } : { x: 0, y: end });
    },
    /** The renderer's operations that ask for sizes. */
    operations: {
      measure(node: ShadowNode, done: Measured) {
        const [left, top] = measureInWindow(node);
        const { x, y, width, height } = find(node)?.box ?? { x: 0, y: 0, width: 0, height: 0 };
        done(x, y, width, height, left, top);
      },
      measureInWindow: (node: ShadowNode, done: Measured) => done(...measureInWindow(node)),
      measureLayout(node: ShadowNode, relativeTo: ShadowNode, fail: () => void, done: Measured) {
        if (!find(node) || !find(relativeTo)) return fail();
        const [x, y, width, height] = measureInWindow(node);
        const [x0, y0] = measureInWindow(relativeTo);
        done(x - x0, y - y0, width, height);
      },
      getBoundingClientRect: measureInWindow,
    },
  };
}

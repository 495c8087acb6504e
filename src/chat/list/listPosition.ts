/**
 * Where the message list stands, and every way of moving it. Positions lie outside the view state,
 * so that scrolling draws nothing; only `isAway` does, when it flips.
 */

import type { ChatStateHolder } from '#/chat/chatState';
import type { BubbleRow } from '#/model/messages/messageRows';
import { appearance } from '#/platform/appearance';

/** What the position needs of the list, whose offset 0 is the newest end. */
export interface ListHandle {
  scrollToOffset(params: { offset: number; animated: boolean }): void;
  scrollToIndex(params: { index: number; viewPosition: number; animated: boolean }): void;
}

export interface ScrollMetrics {
  offset: number;
  content: number;
  viewport: number;
}

export const FIRST_ROWS = 14;
const AWAY_FROM = 40;
const SETTLE_MS = 300;
const SETTLED_MS = 400;
const FAR_JUMP_MS = 30_000;
const FLASH_MS = 4000;
const MEASURE_MS = 200;
/** The longest that a list glides to its newest end. */
const GLIDE_MS = 2000;
/** Of the viewport, from the newest end. */
const MIDDLE = 0.5;
const NEAR_TOP = 0.9;

export type ListPosition = ReturnType<typeof createListPosition>;

export function createListPosition(state: ChatStateHolder, isAutoJumpDue = false) {
  const metrics: ScrollMetrics = { offset: 0, content: 0, viewport: 0 };
  let list: ListHandle | null = null;
  let rows: readonly BubbleRow[] = [];
  /** The list follows the unread divider until the user moves it. */
  let followsDivider = isAutoJumpDue;
  /** On the way to the newest end, which counts as being there. */
  let isGliding = false;
  let scrollAgain = () => {};
  /** Grows with every place that the user goes to, or sets out for. */
  let goal = 0;
  const timers = createTimers();

  const indexOf = (messageId: string) => rows.findIndex((row) => row.m.id === messageId);
  const isAway = () => metrics.offset > AWAY_FROM;

  function unfollow() {
    followsDivider = false;
    timers.stop('divider');
  }

  function endFarJump() {
    timers.stop('settle', 'measure', 'farJump');
    state.patch({ isFarJump: false });
  }

  function jump(messageId: string, isAutomatic: boolean) {
    if (!isAutomatic) unfollow();
    const index = indexOf(messageId);
    if (index < 0) return;
    if (!isAutomatic) goal += 1;
    endFarJump();
    endGlide();
    if (!isAutomatic || index >= FIRST_ROWS) {
      state.patch({ isFarJump: true });
      timers.start('farJump', FAR_JUMP_MS, () => state.patch({ isFarJump: false }));
    }
    if (!isAutomatic) state.patch({ isAway: true });
    const viewPosition = isAutomatic ? NEAR_TOP : MIDDLE;
    scrollAgain = () => {
      const now = indexOf(messageId);
      if (now >= 0) list?.scrollToIndex({ index: now, viewPosition, animated: false });
    };
    scrollAgain();
    timers.start('settle', SETTLE_MS, () => {
      scrollAgain();
      timers.start('settle', SETTLED_MS, () => state.patch({ isAway: isAway() }));
    });
    if (!isAutomatic) flash(messageId);
  }

  function flash(messageId: string) {
    state.patch({ flashedId: messageId });
    timers.start('flash', FLASH_MS, () => state.patch({ flashedId: undefined }));
  }

  function endGlide() {
    if (!isGliding) return;
    isGliding = false;
    timers.stop('glide');
    state.patch({ isAway: isAway() });
  }

  function touched() {
    unfollow();
    endGlide();
  }

  function toNewest(animated: boolean) {
    goal += 1;
    touched();
    // A jump that still settles would take the list away again.
    timers.stop('settle', 'measure');
    state.patch({ isAway: false });
    isGliding = animated;
    if (animated) timers.start('glide', GLIDE_MS, endGlide);
    list?.scrollToOffset({ offset: 0, animated });
  }

  return {
    attach(handle: ListHandle | null) {
      list = handle;
    },
    /** Newest first, as the list has them. It goes along with what the user sends. */
    setRows(next: readonly BubbleRow[]) {
      const before = rows[0]?.m;
      rows = next;
      const newest = rows[0]?.m;
      // A message that is sent again finds the user reading elsewhere.
      const isAnother = before !== undefined && newest?.id !== before.id;
      if (isAnother && newest?.from === 'me' && newest.status === 'sending') toNewest(false);
    },
    moved(change: Partial<ScrollMetrics>) {
      Object.assign(metrics, change);
      if (isGliding && !isAway()) endGlide();
      else if (change.offset !== undefined && !isGliding) state.patch({ isAway: isAway() });
    },
    isNearOldest: () =>
      metrics.content - metrics.offset - metrics.viewport < 1.5 * metrics.viewport,
    jumpTo: (messageId: string) => jump(messageId, false),
    /** For a message that must be loaded first: tells later whether the user still waits for it. */
    beginJump() {
      goal += 1;
      const own = goal;
      return () => own === goal;
    },
    /** Called whenever the divider or the state of the history changes. */
    followDivider(messageId?: string) {
      timers.stop('divider');
      if (!messageId || !followsDivider) return;
      timers.start('divider', SETTLE_MS, () => jump(messageId, true));
    },
    /** The list could not go to a row that was never measured: first near it, then there. */
    missed(index: number, averageLength: number) {
      list?.scrollToOffset({ offset: index * averageLength, animated: false });
      timers.start('measure', MEASURE_MS, () => scrollAgain());
    },
    touched,
    /** A jump that still settles would take the list out of the user's hand. */
    dragged() {
      touched();
      endFarJump();
    },
    toBottom: () => toNewest(false),
    glideToBottom: () => toNewest(!appearance.reducedMotion()),
    /** Keeps the top of a row where it was when the row grew. */
    grow: (pixels: number) =>
      list?.scrollToOffset({ offset: metrics.offset + pixels, animated: false }),
    stop() {
      goal += 1;
      timers.stopAll();
    },
  };
}

type TimerName = 'settle' | 'farJump' | 'flash' | 'divider' | 'measure' | 'glide';

/** One timer a name; starting it again replaces it. */
function createTimers() {
  const running = new Map<TimerName, ReturnType<typeof setTimeout>>();
  const stop = (...names: TimerName[]) => {
    for (const name of names) clearTimeout(running.get(name));
  };
  return {
    stop,
    start(name: TimerName, ms: number, step: () => void) {
      stop(name);
      running.set(name, setTimeout(step, ms));
    },
    stopAll: () => stop(...running.keys()),
  };
}

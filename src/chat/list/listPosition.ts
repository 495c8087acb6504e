/**
 * The scroll position of the message list and every way of changing it. The position is kept
 * outside the view state, so scrolling causes a render only when `isAway` flips.
 */

import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import type { BubbleRow } from '#/model/messages/messageRows';
import { appearance } from '#/platform/appearance';
import { createJumpLanding } from './jumpLanding';
import { createNamedTimers } from './namedTimers';

/** The list's scroll methods. Offset 0 is the newest message. */
interface ListHandle {
  scrollToOffset(params: { offset: number; animated: boolean }): void;
  scrollToIndex(params: { index: number; viewPosition: number; animated: boolean }): void;
}

interface ScrollMetrics {
  offset: number;
  content: number;
  viewport: number;
}

export const FIRST_ROWS = 14;
const AWAY_FROM = 40;
const DIVIDER_DELAY_MS = 300;
const FLASH_MS = 4000;
/** The longest that the animated scroll to the newest message can take. */
const GLIDE_MS = 2000;
/** Fractions of the viewport, measured from its bottom. */
const MIDDLE = 0.5;
const NEAR_TOP = 0.9;

export type ListPosition = ReturnType<typeof createListPosition>;

export function createListPosition(state: ChatStore, isAutoJumpDue = false) {
  const metrics: ScrollMetrics = { offset: 0, content: 0, viewport: 0 };
  let list: ListHandle | null = null;
  let rows: readonly BubbleRow[] = [];
  /** The list follows the unread divider until the user moves it. */
  let followsDivider = isAutoJumpDue;
  /** An animated scroll to the newest message is running; the list doesn't count as away. */
  let isGliding = false;
  /** Counts the user's jumps, so that a delayed jump can tell that a newer one replaced it. */
  let jumpCount = 0;
  const timers = createNamedTimers<'flash' | 'divider' | 'glide'>();
  const landing = createJumpLanding(state);

  const indexOf = (messageId: string) => rows.findIndex((row) => row.m.id === messageId);
  const isAway = () => metrics.offset > AWAY_FROM;

  function updateAway() {
    if (state.get().isAway !== isAway()) patch(state, { isAway: isAway() });
  }

  function unfollow() {
    followsDivider = false;
    timers.stop('divider');
  }

  function jump(messageId: string, isAutomatic: boolean) {
    if (!isAutomatic) unfollow();
    const index = indexOf(messageId);
    if (index < 0) return;
    if (!isAutomatic) jumpCount += 1;
    endGlide();
    if (!isAutomatic) patch(state, { isAway: true });
    const viewPosition = isAutomatic ? NEAR_TOP : MIDDLE;
    landing.start({
      scroll() {
        const now = indexOf(messageId);
        if (now >= 0) list?.scrollToIndex({ index: now, viewPosition, animated: false });
      },
      rowIds: rows.slice(0, index + 1).map((row) => row.m.id),
      isFar: !isAutomatic || index >= FIRST_ROWS,
      onSettled: updateAway,
    });
    if (!isAutomatic) flash(messageId);
  }

  function flash(messageId: string) {
    patch(state, { flashedId: messageId });
    timers.start('flash', FLASH_MS, () => patch(state, { flashedId: undefined }));
  }

  function endGlide() {
    if (!isGliding) return;
    isGliding = false;
    timers.stop('glide');
    updateAway();
  }

  function touched() {
    landing.ignoreHeights();
    unfollow();
    endGlide();
  }

  function toNewest(animated: boolean) {
    jumpCount += 1;
    touched();
    // The pending repeat of an earlier jump would scroll away again.
    landing.cancelRepeats();
    patch(state, { isAway: false });
    isGliding = animated;
    if (animated) timers.start('glide', GLIDE_MS, endGlide);
    list?.scrollToOffset({ offset: 0, animated });
  }

  return {
    attach(handle: ListHandle | null) {
      list = handle;
    },
    /** Takes the rows newest first. A new message from the user scrolls the list to the bottom. */
    setRows(next: readonly BubbleRow[]) {
      const before = rows[0]?.m;
      rows = next;
      const newest = rows[0]?.m;
      // A resend keeps its id and must not scroll, since the user may be reading elsewhere.
      const isAnother = before !== undefined && newest?.id !== before.id;
      if (isAnother && newest?.from === 'me' && newest.status === 'sending') toNewest(false);
    },
    moved(change: Partial<ScrollMetrics>) {
      Object.assign(metrics, change);
      if (isGliding && !isAway()) endGlide();
      else if (change.offset !== undefined && !isGliding) updateAway();
    },
    isNearOldest: () =>
      metrics.content - metrics.offset - metrics.viewport < 1.5 * metrics.viewport,
    jumpTo: (messageId: string) => jump(messageId, false),
    /** Starts a jump that has to wait. The result tells later whether it is still the latest. */
    beginJump() {
      jumpCount += 1;
      const own = jumpCount;
      return () => own === jumpCount;
    },
    /** Whether the automatic jump to the unread divider is still armed. */
    followsDivider: () => followsDivider,
    /** Called whenever the divider changes. With `once`, later changes don't move the list. */
    followDivider(messageId?: string, { once = false } = {}) {
      timers.stop('divider');
      if (!messageId || !followsDivider) return;
      timers.start('divider', DIVIDER_DELAY_MS, () => {
        jump(messageId, true);
        if (once) unfollow();
      });
    },
    /** The row has not been measured yet: scrolls to its estimated offset, then tries again. */
    missed(index: number, averageLength: number) {
      list?.scrollToOffset({ offset: index * averageLength, animated: false });
      landing.repeatSoon();
    },
    measured: landing.measured,
    touched,
    /** Cancels the pending repeat of a jump, which would fight the user's drag. */
    dragged() {
      touched();
      landing.end();
    },
    toBottom: () => toNewest(false),
    glideToBottom: () => toNewest(!appearance.reducedMotion()),
    /** Keeps the top of a row where it was when the row grew. */
    grow: (pixels: number) =>
      list?.scrollToOffset({ offset: metrics.offset + pixels, animated: false }),
    stop() {
      jumpCount += 1;
      unfollow();
      timers.stopAll();
      landing.stop();
    },
  };
}

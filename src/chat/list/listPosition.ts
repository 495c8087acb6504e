/**
 * The scroll position of the message list and every way of changing it. The position is kept
 * outside the view state, so scrolling causes a render only when `isAway` flips.
 */

import type { MessageId } from '#/base/ids';
import { createNamedTimers } from '#/base/namedTimers';
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import type { BubbleRow } from '#/model/messages/messageRows';
import { appearance } from '#/platform/appearance';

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

type Motion =
  /** Goes to the unread divider, also when that moves, until the user moves the list. */
  | 'atDivider'
  /** Has jumped to a message, and scrolls there again as the heights of the rows come in. */
  | 'landing'
  /** Glides to the newest message, and doesn't count as away meanwhile. */
  | 'gliding'
  | 'free';

interface Target {
  messageId: MessageId;
  viewPosition: number;
  /** The rows whose heights decide where the message is. */
  rowIds: ReadonlySet<MessageId>;
}

export const FIRST_ROWS = 14;
const AWAY_FROM = 40;
const DIVIDER_DELAY_MS = 300;
const FLASH_MS = 4000;
/** The longest that the animated scroll to the newest message can take. */
const GLIDE_MS = 2000;
const REPEAT_MS = 300;
const SETTLED_MS = 400;
const MEASURED_MS = 200;
const FAR_JUMP_MS = 30_000;
/** Fractions of the viewport, measured from its bottom. */
const MIDDLE = 0.5;
const NEAR_TOP = 0.9;

export type ListPosition = ReturnType<typeof createListPosition>;

export function createListPosition(state: ChatStore, isAutoJumpDue = false) {
  const metrics: ScrollMetrics = { offset: 0, content: 0, viewport: 0 };
  const timers = createNamedTimers<'flash' | 'divider' | 'motion' | 'measured' | 'farJump'>();
  let list: ListHandle | null = null;
  let rows: readonly BubbleRow[] = [];
  let motion: Motion = isAutoJumpDue ? 'atDivider' : 'free';
  let target: Target | undefined;
  /** Counts the user's moves, so that a delayed jump can tell that a newer one replaced it. */
  let moveCount = 0;

  const indexOf = (messageId: MessageId) => rows.findIndex((row) => row.m.id === messageId);
  const isAway = () => metrics.offset > AWAY_FROM;

  function updateAway() {
    if (state.get().isAway !== isAway()) patch(state, { isAway: isAway() });
  }

  function become(next: Motion) {
    const wasGliding = motion === 'gliding';
    motion = next;
    if (next !== 'atDivider') timers.stop('divider');
    if (!wasGliding) return;
    timers.stop('motion');
    updateAway();
  }

  function scrollToTarget() {
    const index = target ? indexOf(target.messageId) : -1;
    if (!target || index < 0) return;
    list?.scrollToIndex({ index, viewPosition: target.viewPosition, animated: false });
  }

  /** The list can only estimate where a row is until the rows before it have been measured. */
  function land(messageId: MessageId, viewPosition: number, isFar: boolean) {
    const before = rows.slice(0, indexOf(messageId) + 1);
    target = { messageId, viewPosition, rowIds: new Set(before.map((row) => row.m.id)) };
    timers.stop('motion', 'measured', 'farJump');
    // The list renders more rows than usual while it looks for a distant one.
    patch(state, { isFarJump: isFar });
    if (isFar) timers.start('farJump', FAR_JUMP_MS, () => patch(state, { isFarJump: false }));
    scrollToTarget();
    timers.start('motion', REPEAT_MS, () => {
      scrollToTarget();
      timers.start('motion', SETTLED_MS, updateAway);
    });
  }

  const scrollAgainSoon = () => timers.start('measured', MEASURED_MS, scrollToTarget);

  function jumpTo(messageId: MessageId) {
    become('free');
    if (indexOf(messageId) < 0) return;
    moveCount += 1;
    motion = 'landing';
    patch(state, { isAway: true, flashedId: messageId });
    timers.start('flash', FLASH_MS, () => patch(state, { flashedId: undefined }));
    land(messageId, MIDDLE, true);
  }

  function toNewest(animated: boolean) {
    moveCount += 1;
    become('free');
    // The pending repeat of an earlier jump would scroll away again.
    timers.stop('motion', 'measured');
    patch(state, { isAway: false });
    if (animated) {
      motion = 'gliding';
      timers.start('motion', GLIDE_MS, () => become('free'));
    }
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
      if (motion === 'gliding' && !isAway()) become('free');
      else if (change.offset !== undefined && motion !== 'gliding') updateAway();
    },
    isNearOldest: () =>
      metrics.content - metrics.offset - metrics.viewport < 1.5 * metrics.viewport,
    jumpTo,
    /** Starts a jump that has to wait. The result tells later whether it is still wanted. */
    beginJump() {
      moveCount += 1;
      const own = moveCount;
      return () => own === moveCount;
    },
    /** Whether the automatic jump to the unread divider is still armed. */
    followsDivider: () => motion === 'atDivider',
    /** Called whenever the divider changes. With `once`, later changes don't move the list. */
    followDivider(messageId?: MessageId, { once = false } = {}) {
      timers.stop('divider');
      if (!messageId || motion !== 'atDivider') return;
      timers.start('divider', DIVIDER_DELAY_MS, () => {
        if (once) motion = 'landing';
        const index = indexOf(messageId);
        if (index >= 0) land(messageId, NEAR_TOP, index >= FIRST_ROWS);
      });
    },
    /** The row has not been measured yet: scrolls to its estimated offset, then tries again. */
    missed(index: number, averageLength: number) {
      list?.scrollToOffset({ offset: index * averageLength, animated: false });
      scrollAgainSoon();
    },
    /** A row's real height has replaced its estimate. */
    measured(messageId: MessageId) {
      const isLanding = motion === 'landing' || motion === 'atDivider';
      if (isLanding && state.get().isFarJump && target?.rowIds.has(messageId)) scrollAgainSoon();
    },
    touched: () => become('free'),
    /** Cancels every jump, which would fight the user's drag. */
    dragged() {
      moveCount += 1;
      become('free');
      timers.stop('motion', 'measured', 'farJump');
      patch(state, { isFarJump: false });
    },
    toBottom: () => toNewest(false),
    glideToBottom: () => toNewest(!appearance.reducedMotion()),
    /** Keeps the top of a row where it was when the row grew. */
    grow: (pixels: number) =>
      list?.scrollToOffset({ offset: metrics.offset + pixels, animated: false }),
    stop() {
      moveCount += 1;
      motion = 'free';
      timers.stopAll();
    },
  };
}

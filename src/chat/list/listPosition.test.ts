/*
 * Tests the scroll position without a real list. Each test opens a position over 40 rows, drives
 * it with the calls that the list would make, and reads the recorded scroll calls and the chat
 * state. Time is faked, since most rules concern delays and repeats. The mock list sends no scroll
 * events, so the offset stays 0 until a test calls `moved`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChatState } from '#/chat/chatState';
import type { BubbleRow } from '#/model/messages/messageRows';
import type { MessageStatus } from '#/model/records';
import { createListPosition } from './listPosition';

/**
 * Newest first, so m0 is the newest message and the number in an id equals its index.
 */
const rows = Array.from({ length: 40 }, (_, index) => ({ m: { id: `m${index}` } }) as BubbleRow);

/**
 * With isAutoJumpDue the position starts out armed for the jump to the unread divider, otherwise
 * followDivider does nothing.
 */
function openList(isAutoJumpDue = false) {
  const state = createChatState();
  const position = createListPosition(state, isAutoJumpDue);
  const list = { scrollToOffset: vi.fn(), scrollToIndex: vi.fn() };
  position.attach(list);
  position.setRows(rows);
  return { state, position, list };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a jump scrolls at once, repeats when the rows have settled, and highlights the row', () => {
  const { state, position, list } = openList();
  position.jumpTo('m30');
  expect(list.scrollToIndex).toHaveBeenCalledWith({
    index: 30,
    viewPosition: 0.5,
    animated: false,
  });
  expect(state.get()).toMatchObject({ isAway: true, isFarJump: true, flashedId: 'm30' });
  // Without the five newest rows, m30 is at index 25. The repeat has to look the message up again
  // and not reuse index 30.
  position.setRows(rows.slice(5));
  vi.advanceTimersByTime(300);
  expect(list.scrollToIndex.mock.lastCall).toMatchObject([{ index: 25 }]);
  // 3900 ms after the first jump, its highlight has 100 ms left. The second jump must restart that
  // timer, or m31 would lose its highlight after those 100 ms.
  vi.advanceTimersByTime(3600);
  position.jumpTo('m31');
  vi.advanceTimersByTime(3999);
  expect(state.get().flashedId).toBe('m31');
  vi.advanceTimersByTime(1);
  expect(state.get().flashedId).toBeUndefined();
  // The extra rendering outlasts the highlight, as it ends after 30 seconds or with a drag.
  expect(state.get().isFarJump).toBe(true);
  position.dragged();
  expect(state.get().isFarJump).toBe(false);
});

test('a jump to a message that is not loaded changes nothing', () => {
  const { state, position, list } = openList();
  const before = state.get();
  position.jumpTo('m99');
  vi.advanceTimersByTime(1000);
  // The same object, which shows that the state wasn't even written.
  expect(state.get()).toBe(before);
  expect(list.scrollToIndex).not.toHaveBeenCalled();
});

test('the list follows the unread divider until the user moves it', () => {
  const { state, position, list } = openList(true);
  position.followDivider('m5');
  vi.advanceTimersByTime(299);
  expect(list.scrollToIndex).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(list.scrollToIndex.mock.lastCall).toMatchObject([{ index: 5, viewPosition: 0.9 }]);
  // Index 5 is within the first 14 rows, so this is no far jump, and the divider is never
  // highlighted.
  expect([state.get().isFarJump, state.get().flashedId]).toEqual([false, undefined]);

  list.scrollToIndex.mockClear();
  vi.advanceTimersByTime(1000);
  position.followDivider('m20');
  position.touched();
  position.followDivider('m20');
  vi.advanceTimersByTime(1000);
  // The one call is the repeat of the landing on m5. Touching the list cancels the first request
  // for m20 and disarms the second.
  expect(list.scrollToIndex).toHaveBeenCalledTimes(1);
});

test('a jump by the user cancels the pending jump to the divider', () => {
  const { position, list } = openList(true);
  position.followDivider('m5');
  // m99 isn't loaded, so nothing scrolls, but the wish to go elsewhere still cancels the divider's
  // timer.
  position.jumpTo('m99');
  vi.advanceTimersByTime(1000);
  expect(list.scrollToIndex).not.toHaveBeenCalled();
});

test('dragging the list cancels the repeat of a jump', () => {
  const { position, list } = openList(true);
  position.followDivider('m5');
  vi.advanceTimersByTime(300);
  position.dragged();
  vi.advanceTimersByTime(1000);
  // The divider's jump came after 300 ms. Its repeat, due 300 ms later, was cancelled by the drag.
  expect(list.scrollToIndex).toHaveBeenCalledTimes(1);
});

test('going to the newest message cancels the repeat of a jump', () => {
  const { state, position, list } = openList();
  position.jumpTo('m30');
  position.toBottom();
  vi.advanceTimersByTime(1000);
  expect(list.scrollToIndex).toHaveBeenCalledTimes(1);
  expect(state.get().isAway).toBe(false);
});

test('scrolls to the bottom for a new message from the user, but not for a resend', () => {
  const { position, list } = openList();
  // Puts the same id in front each time. Only the first call changes the id of the newest row, so
  // the later change from failed to sending counts as a resend.
  const own = (status: MessageStatus) =>
    position.setRows([{ m: { id: 'own', from: 'me', status } } as BubbleRow, ...rows]);
  own('sending');
  expect(list.scrollToOffset).toHaveBeenCalledWith({ offset: 0, animated: false });
  own('failed');
  own('sending');
  expect(list.scrollToOffset).toHaveBeenCalledTimes(1);
});

test('only a distance of more than 40 from the newest end counts as away', () => {
  const { state, position } = openList();
  const heard = vi.fn();
  state.subscribe(heard);
  for (const offset of [10, 40, 41, 300, 40]) position.moved({ offset });
  // Only 41 and the last 40 flip the flag. The other offsets leave it as it was and notify nobody.
  expect(heard).toHaveBeenCalledTimes(2);
  expect(state.get().isAway).toBe(false);
});

test('the animated scroll to the bottom does not count as away, unless the user interrupts it', () => {
  const { state, position } = openList();
  position.moved({ offset: 900 });
  position.glideToBottom();
  position.moved({ offset: 600 });
  expect(state.get().isAway).toBe(false);
  // The touch ends the glide at offset 600, so the real distance counts again at once.
  position.touched();
  expect(state.get().isAway).toBe(true);
  position.glideToBottom();
  // Arriving at the bottom ends the glide, so the later 60 is judged like any scrolling by the
  // user.
  position.moved({ offset: 0 });
  position.moved({ offset: 60 });
  expect(state.get().isAway).toBe(true);
});

test('a delayed jump is dropped once the user has gone elsewhere', () => {
  const { position } = openList();
  const first = position.beginJump();
  const second = position.beginJump();
  // Each beginJump raises a shared count and remembers its own number: the first holds 1 while the
  // count is 2.
  expect([first(), second()]).toEqual([false, true]);
  for (const go of [() => position.jumpTo('m3'), position.toBottom, position.stop]) {
    const isWanted = position.beginJump();
    expect(isWanted()).toBe(true);
    go();
    expect(isWanted()).toBe(false);
  }
});

test('a jump is repeated when rows before its target are measured late, until the user moves', () => {
  const { position, list } = openList();
  position.jumpTo('m30');
  position.measured('m30');
  // Uses up the repeats that the jump itself planned, so that later scrolls can only come from
  // `measured`.
  vi.advanceTimersByTime(1000);
  function repeatsAfter(messageId: string) {
    list.scrollToIndex.mockClear();
    position.measured(messageId);
    vi.advanceTimersByTime(200);
    return list.scrollToIndex.mock.calls.length > 0;
  }
  // m20 lies between the newest end and the target, so its height shifts m30. m31 lies beyond the
  // target, and the last id wasn't among the rows when the jump began.
  expect(['m20', 'm31', 'arrived later'].map(repeatsAfter)).toEqual([true, false, false]);
  position.touched();
  // m19 would count by its place, but the touch has ended the landing.
  expect(repeatsAfter('m19')).toBe(false);
});

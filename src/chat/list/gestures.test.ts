/*
 * Checks the two touch gestures of a message, holding and swiping to reply. The hold tests feed
 * made-up touch events to the handlers and move a fake clock, so the limit is tested to the
 * millisecond. The swipe rules are plain functions of distances and need neither.
 */
import type { GestureResponderEvent } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHold, HOLD_MS } from '#/ui/controls/hold';
import { claimsSwipe, swipeReplies, swipeShift } from './swipeReply';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Carries only the fields that these tests need, hence the cast.
 */
const touch = (pageX: number, preventDefault = () => {}) =>
  ({ nativeEvent: { pageX, pageY: 0 }, preventDefault }) as unknown as GestureResponderEvent;

test('holding fires a long press and suppresses the click that follows', () => {
  const onHold = vi.fn();
  const dropClick = vi.fn();
  const { handlers, wasHeld } = createHold(() => onHold);
  handlers.onResponderGrant(touch(0));
  vi.advanceTimersByTime(HOLD_MS - 1);
  expect(onHold).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(onHold).toHaveBeenCalledOnce();
  // The release gets its own preventDefault, which shows that the hold stops the click at that
  // moment.
  handlers.onResponderRelease(touch(0, dropClick));
  expect(dropClick).toHaveBeenCalledOnce();
  expect(wasHeld()).toBe(true);
});

test.each<[string, (hold: ReturnType<typeof createHold>) => void]>([
  ['lifts', ({ handlers }) => handlers.onResponderRelease(touch(0))],
  ['moves away', ({ handlers }) => handlers.onResponderMove(touch(11))],
  ['is taken by the list', ({ handlers }) => handlers.onResponderTerminate()],
])('no long press when the finger %s', (_, stop) => {
  const onHold = vi.fn();
  const hold = createHold(() => onHold);
  hold.handlers.onResponderGrant(touch(0));
  hold.handlers.onResponderMove(touch(9));
  stop(hold);
  // Runs past the hold time, so a timer that was still pending would fire and fail the test.
  vi.runAllTimers();
  expect(onHold).not.toHaveBeenCalled();
});

test('the swipe claims only rightward movements, and replies beyond 64 pixels', () => {
  expect([claimsSwipe(13, 0), claimsSwipe(12, 0), claimsSwipe(-40, 0)]).toEqual([
    true,
    false,
    false,
  ]);
  // With 20 to the right, 9 of vertical movement is accepted and 15 is left to the list.
  expect([claimsSwipe(20, 9), claimsSwipe(20, 15)]).toEqual([true, false]);
  expect([swipeReplies(64), swipeReplies(65)]).toEqual([false, true]);
  // The row moves less than the finger: 50 gives 35. At 400 the shift is only 67.2, so it has an
  // upper limit.
  expect([swipeShift(-5), swipeShift(50), swipeShift(400)]).toEqual([0, 35, expect.closeTo(67.2)]);
});

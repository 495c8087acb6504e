/**
 * The swipe to the right that replies. The bubble follows the finger at a slower pace, and the
 * distance at release decides. Leftward and vertical movements are left to the list.
 */

import { useRef, useState } from 'react';
import { Animated, PanResponder } from 'react-native';
import { clamp } from '#/base/clamp';
import { haptics } from '#/platform/haptics';
import { nativeDriver } from '#/ui/theme/nativeDriver';

const CLAIM_PX = 12;
const REPLY_PX = 64;
const FARTHEST_PX = 96;
const PACE = 0.7;

export const claimsSwipe = (dx: number, dy: number) => dx > CLAIM_PX && dx > 2 * Math.abs(dy);
export const swipeReplies = (distance: number) => distance > REPLY_PX;
export const swipeShift = (distance: number) => clamp(distance, 0, FARTHEST_PX) * PACE;

interface Latest {
  /** Undefined when the message can't be replied to. */
  onReply?(): void;
  /** The user is touching something that scrolls sideways, such as a table. */
  isHeld: boolean;
}

function createSwipe(latest: Latest, onSwiping: (isSwiping: boolean) => void) {
  const offset = new Animated.Value(0);
  let claimedAt = 0;
  let hasPassed = false;
  const settle = (bounciness?: number) => {
    hasPassed = false;
    Animated.spring(offset, { toValue: 0, bounciness, useNativeDriver: nativeDriver }).start(
      ({ finished }) => finished && onSwiping(false),
    );
  };
  const { panHandlers } = PanResponder.create({
    onMoveShouldSetPanResponder(_, { dx, dy }) {
      claimedAt = dx;
      return latest.onReply !== undefined && !latest.isHeld && claimsSwipe(dx, dy);
    },
    onPanResponderGrant: () => onSwiping(true),
    // `dx` starts again at 0 when the gesture is claimed, so the distance before that is added.
    onPanResponderMove(_, { dx }) {
      const distance = claimedAt + dx;
      offset.setValue(swipeShift(distance));
      if (hasPassed || !swipeReplies(distance)) return;
      hasPassed = true;
      haptics?.selection();
    },
    onPanResponderRelease(_, { dx }) {
      settle(6);
      if (swipeReplies(claimedAt + dx)) latest.onReply?.();
    },
    onPanResponderTerminate: () => settle(),
  });
  return {
    offset,
    handlers: panHandlers,
    hold(isHeld: boolean) {
      latest.isHeld = isHeld;
    },
  };
}

export function useSwipeReply(onReply: (() => void) | undefined) {
  const [isSwiping, setSwiping] = useState(false);
  const latest = useRef<Latest>({ isHeld: false }).current;
  latest.onReply = onReply;
  const [swipe] = useState(() => createSwipe(latest, setSwiping));
  return { isSwiping, ...swipe };
}

/**
 * Detects a long press on a view that handles no other touch. It is cancelled when the finger moves
 * or lifts, or when a list starts to scroll.
 */
import { useEffect, useRef, useState } from 'react';
import type { GestureResponderEvent } from 'react-native';

export const HOLD_MS = 350;
const MOVED_PX = 10;

export function createHold(onHold: () => (() => void) | undefined) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let from = { x: 0, y: 0 };
  let isHeld = false;
  const end = () => clearTimeout(timer);
  return {
    end,
    /** Whether the last press was a long one, in which case the click after it is ignored. */
    wasHeld: () => isHeld,
    handlers: {
      onStartShouldSetResponder: () => onHold() !== undefined,
      onResponderGrant({ nativeEvent }: GestureResponderEvent) {
        from = { x: nativeEvent.pageX, y: nativeEvent.pageY };
        isHeld = false;
        end();
        timer = setTimeout(() => {
          isHeld = true;
          onHold()?.();
        }, HOLD_MS);
      },
      onResponderMove({ nativeEvent }: GestureResponderEvent) {
        if (Math.hypot(nativeEvent.pageX - from.x, nativeEvent.pageY - from.y) > MOVED_PX) end();
      },
      onResponderRelease(event: GestureResponderEvent) {
        end();
        // A browser would go on to click what the long press has just opened under the finger.
        if (isHeld) event.preventDefault();
      },
      onResponderTerminate: end,
    },
  };
}

export function useHold(onHold: (() => void) | undefined) {
  const latest = useRef(onHold);
  latest.current = onHold;
  const [hold] = useState(() => createHold(() => latest.current));
  useEffect(() => hold.end, [hold]);
  return hold;
}

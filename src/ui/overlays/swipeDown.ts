/**
 * The downward swipe that closes a sheet: the panel follows the finger down, never up, and the
 * distance and speed at the end decide. The options are read on every event, so they may change.
 */
import { useEffect, useMemo, useRef } from 'react';
import { Animated, Easing, PanResponder, useWindowDimensions } from 'react-native';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { useReducedMotion } from '#/ui/theme/theme';
import { motion } from '#/ui/theme/tokens';

const CLOSE_MS = 180;

/** Distance in pixels, speed in pixels per millisecond. */
export const swipeCloses = (distance: number, speed: number): boolean =>
  distance > 90 || (distance > 24 && speed > 0.8);

export function useSwipeDown(swipe: boolean, onClose: () => void) {
  const { height } = useWindowDimensions();
  const reduced = useReducedMotion();
  const now = useRef({ swipe, onClose, height, reduced });
  now.current = { swipe, onClose, height, reduced };
  const offset = useRef(new Animated.Value(reduced ? 0 : height)).current;

  useEffect(() => {
    if (now.current.reduced) return;
    const opening = Animated.timing(offset, {
      toValue: 0,
      duration: motion.baseMs,
      easing: Easing.bezier(...motion.ease),
      useNativeDriver: nativeDriver,
    });
    opening.start();
    return () => opening.stop();
  }, [offset]);

  const responder = useMemo(() => {
    const settle = () => {
      if (now.current.reduced) offset.setValue(0);
      else {
        Animated.spring(offset, {
          toValue: 0,
          overshootClamping: true,
          useNativeDriver: nativeDriver,
        }).start();
      }
    };
    const leave = () => {
      if (now.current.reduced) return now.current.onClose();
      Animated.timing(offset, {
        toValue: now.current.height,
        duration: CLOSE_MS,
        useNativeDriver: nativeDriver,
      }).start(() => now.current.onClose());
    };
    return PanResponder.create({
      onStartShouldSetPanResponder: () => now.current.swipe,
      onPanResponderTerminationRequest: () => false,
      onPanResponderMove: (_, { dy }) => offset.setValue(Math.max(0, dy)),
      onPanResponderRelease: (_, { dy, vy }) => (swipeCloses(dy, vy) ? leave() : settle()),
      onPanResponderTerminate: settle,
    });
  }, [offset]);

  return { offset, handlers: responder.panHandlers };
}

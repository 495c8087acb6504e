/** Takes sideways swipes away from a video's controls, and leaves taps and seeking to them. */
import { type ReactNode, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { gestureSurface } from '#/media/gestureSurface';
import { PAGE_SWIPE, pageStep } from './pictureGesture';

/**
 * The least sideways movement before a touch is taken from the controls. Less than this still
 * counts as a tap.
 */
const CLAIM_DISTANCE = 24;

export interface PageSwipeProps {
  /** A swipe must begin above this height in the window. */
  startsAbove: number;
  onPage(step: 1 | -1): void;
  children: ReactNode;
}

export function PageSwipe({ startsAbove, onPage, children }: PageSwipeProps) {
  // Where the latest touch began. The infinite `y` lies below any `startsAbove`, so nothing counts
  // as a swipe before a touch has been noted.
  const start = useRef({ x: 0, y: Number.POSITIVE_INFINITY });

  // Runs in the capture phase, before the controls see the touch. Returning false leaves the touch
  // with them.
  function noteStart({ nativeEvent }: GestureResponderEvent) {
    start.current = { x: nativeEvent.pageX, y: nativeEvent.pageY };
    return false;
  }

  // The movement must also be more than twice as wide as it is high: 30 across and 10 down is a
  // swipe (more than 24), 30 across and 20 down is not (it needs more than 40).
  function isSwipe({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
    const { x, y } = start.current;
    const needed = Math.max(CLAIM_DISTANCE, 2 * Math.abs(pageY - y));
    return y < startsAbove && Math.abs(pageX - x) > needed;
  }

  // Measures from the start of the touch, not from the claim, so a finger that returns to where it
  // began turns no page.
  function release({ nativeEvent }: GestureResponderEvent) {
    const dx = nativeEvent.pageX - start.current.x;
    if (Math.abs(dx) > PAGE_SWIPE) onPage(pageStep(dx));
  }

  return (
    <View
      style={[styles.fill, gestureSurface]}
      onStartShouldSetResponderCapture={noteStart}
      onMoveShouldSetResponderCapture={isSwipe}
      onResponderRelease={release}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });

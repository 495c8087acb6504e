/**
 * Keeps the focused field and its button above the keyboard. Both must be direct children of the
 * scroll view, because layout events report positions relative to the parent.
 */
import { useCallback, useEffect, useMemo, useRef } from 'react';
import { Keyboard, type LayoutChangeEvent, type ScrollView } from 'react-native';
import { revealOffset } from '#/ui/frame/revealer';
import { useReducedMotion } from '#/ui/theme/theme';

/**
 * Passed to the steps of the sign-in, which attach the first callback to the field's view and the
 * second to the button's. Together they give the top and bottom of the block to keep in view.
 */
export interface FieldInView {
  onFieldLayout(event: LayoutChangeEvent): void;
  onButtonLayout(event: LayoutChangeEvent): void;
}

const SCROLL_EVENTS_MS = 64;

/** `message` appears between the two and pushes the button down. */
export function useFieldInView(message: unknown) {
  const scroll = useRef<ScrollView>(null);
  // Kept in a ref, so layout and scroll events can write here without a render and
  // `scrollIntoView` reads the latest numbers. Zero in `height` or `bottom` means not measured
  // yet.
  const seen = useRef({ top: 0, bottom: 0, offset: 0, height: 0 }).current;
  const isStill = useRef(false);
  isStill.current = useReducedMotion();

  const scrollIntoView = useCallback(() => {
    const { top, bottom, offset, height } = seen;
    if (!Keyboard.isVisible() || !height || !bottom) return;
    // A field at 200 and a button at 300 that is 50 high give `bottom` 350, so the block to reveal
    // is 150 high from 200. Null means that no scroll is needed.
    const y = revealOffset({ y: top, h: bottom - top }, undefined, { y: offset, h: height });
    if (y !== null) scroll.current?.scrollTo({ y, animated: !isStill.current });
  }, [seen]);

  useEffect(() => {
    // The measurements are read a frame later, so layout events that arrive in between still
    // count.
    const shown = Keyboard.addListener('keyboardDidShow', () =>
      requestAnimationFrame(scrollIntoView),
    );
    return () => shown.remove();
  }, [scrollIntoView]);
  useEffect(() => {
    if (message) requestAnimationFrame(scrollIntoView);
  }, [message, scrollIntoView]);

  return useMemo(
    () => ({
      scrollProps: {
        ref: scroll,
        scrollEventThrottle: SCROLL_EVENTS_MS,
        onScroll({ nativeEvent }: { nativeEvent: { contentOffset: { y: number } } }) {
          seen.offset = nativeEvent.contentOffset.y;
        },
        onLayout({ nativeEvent }: LayoutChangeEvent) {
          seen.height = nativeEvent.layout.height;
          scrollIntoView();
        },
      },
      onFieldLayout({ nativeEvent }: LayoutChangeEvent) {
        // Only stored. The button's handler does the scrolling, once the lower edge is known too.
        seen.top = nativeEvent.layout.y;
      },
      onButtonLayout({ nativeEvent }: LayoutChangeEvent) {
        const { y, height } = nativeEvent.layout;
        seen.bottom = y + height;
        scrollIntoView();
      },
    }),
    [scrollIntoView, seen],
  );
}

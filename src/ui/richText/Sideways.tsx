/**
 * Scrolls wide content sideways inside a message. While a finger moves it, `onHold` keeps the
 * message from treating the same movement as a swipe.
 */
import { type ReactNode, useRef } from 'react';
import { type LayoutChangeEvent, ScrollView, StyleSheet } from 'react-native';
import { hasKeyboard } from '#/platform/hasKeyboard';

export interface SidewaysProps {
  onHold?(isHeld: boolean): void;
  children: ReactNode;
}

export function Sideways({ onHold, children }: SidewaysProps) {
  const width = useRef({ seen: 0, content: 0 }).current;
  const release = () => onHold?.(false);
  return (
    <ScrollView
      horizontal
      nestedScrollEnabled
      // Lets the arrow keys scroll it in a browser. On the phone it would only be a useless stop.
      tabIndex={hasKeyboard() ? 0 : undefined}
      style={styles.scroller}
      onLayout={({ nativeEvent }: LayoutChangeEvent) => {
        width.seen = nativeEvent.layout.width;
      }}
      onContentSizeChange={(content) => {
        width.content = content;
      }}
      onTouchStart={() => width.content > width.seen + 1 && onHold?.(true)}
      onTouchEnd={release}
      onTouchCancel={release}
    >
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ scroller: { flexGrow: 0 } });

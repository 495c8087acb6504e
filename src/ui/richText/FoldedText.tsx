/** Cuts a long text after fifteen lines and lets the reader unfold it. */

import { type ReactNode, useRef, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import { Tap } from '#/ui/controls/Tap';
import { radius, space } from '#/ui/theme/tokens';
import { FOLDED_LINES, type TextLook } from './textLook';

export interface FoldedTextProps {
  look: TextLook;
  /** Called once after each unfolding, so that a list can stay where it was. */
  onGrow?(pixels: number): void;
  /** A folded text needs only what is seen of it: a row for each of many list items takes seconds. */
  children(isOpen: boolean): ReactNode;
}

export function FoldedText({ look, onGrow, children }: FoldedTextProps) {
  const t = useT();
  const { fontScale } = useWindowDimensions();
  const [isOpen, setOpen] = useState(false);
  /** `before` is the height from which the text is growing, 0 when it is not. */
  const height = useRef({ now: 0, before: 0 }).current;
  const measure = ({ nativeEvent }: LayoutChangeEvent) => {
    height.now = nativeEvent.layout.height;
    if (height.before === 0 || height.now <= height.before) return;
    onGrow?.(height.now - height.before);
    height.before = 0;
  };
  const toggle = () => {
    height.before = isOpen ? 0 : height.now;
    setOpen(!isOpen);
  };
  const folded = { maxHeight: look.lineHeight * FOLDED_LINES * fontScale };
  return (
    <View style={styles.whole}>
      <View onLayout={measure} style={[styles.text, !isOpen && folded]}>
        {children(isOpen)}
      </View>
      <Tap role="button" aria-expanded={isOpen} onPress={toggle} hitSlop={8} style={styles.more}>
        <Text style={look.more}>{t(`shared.preview.${isOpen ? 'readLess' : 'readMore'}`)}</Text>
      </Tap>
    </View>
  );
}

const styles = StyleSheet.create({
  whole: { gap: space.xs },
  text: { overflow: 'hidden' },
  more: { alignSelf: 'flex-start', borderRadius: radius.xs, overflow: 'hidden' },
});

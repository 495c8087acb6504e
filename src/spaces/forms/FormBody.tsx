/** The scrolling column of a form, which can bring a question at any depth to its top. */
import { createContext, type ReactNode, useCallback, useContext, useRef } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { Body } from '#/ui/frame/Body';
import { useReducedMotion } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';

const ScrollToBlock = createContext<((block: View) => void) | undefined>(undefined);

export const useScrollToBlock = () => useContext(ScrollToBlock);

export function FormBody({ children }: { children: ReactNode }) {
  const scroll = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  const animated = !useReducedMotion();
  // Measured on demand, because the browser reports no layout event for a block that only moves.
  const scrollTo = useCallback(
    (block: View) => {
      if (!content.current) return;
      block.measureLayout(content.current, (_x, y) =>
        scroll.current?.scrollTo({ y: GUTTER + y - space.md, animated }),
      );
    },
    [animated],
  );
  return (
    <Body ref={scroll}>
      <View ref={content} collapsable={false} style={styles.content}>
        <ScrollToBlock value={scrollTo}>{children}</ScrollToBlock>
      </View>
    </Body>
  );
}

const styles = StyleSheet.create({
  content: { gap: space.xl },
});

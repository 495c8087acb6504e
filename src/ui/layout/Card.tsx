/** A bordered box around content that belongs together. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import { RowInset } from './rowInset';

export interface CardProps {
  children: ReactNode;
  /** For a card inside another card. */
  nested?: boolean;
  /** No padding and no gaps, for rows that reach the edges. */
  flush?: boolean;
  style?: StyleProp<ViewStyle>;
}

export function Card({ children, nested, flush, style }: CardProps) {
  const { c } = useTheme();
  const look = { borderColor: c.line, backgroundColor: c[nested ? 'surface' : 'surface-2'] };
  return (
    <View style={[styles.card, look, !flush && styles.padded, style]}>
      <RowInset value={flush ? GUTTER : 0}>{children}</RowInset>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { borderWidth: 1, borderRadius: radius.lg, overflow: 'hidden' },
  padded: { padding: GUTTER, gap: space.md },
});

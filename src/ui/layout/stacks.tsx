/** Columns and rows with a gap from the spacing scale, and the line between rows. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

/**
 * The gap is one of the scale's names, not a number of pixels.
 */
interface StackProps {
  gap?: keyof typeof space;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/**
 * `style` follows the gap, so a caller's own `gap` wins.
 */
export const Stack = ({ gap = 'md', style, children }: StackProps) => (
  <View style={[{ gap: space[gap] }, style]}>{children}</View>
);

export const Row = ({ gap = 'sm', wrap, style, children }: StackProps & { wrap?: boolean }) => (
  <View style={[styles.row, { gap: space[gap] }, wrap && styles.wrap, style]}>{children}</View>
);

/**
 * It has no width of its own and relies on a parent that stretches it. Directly inside `Row`,
 * which centres its children, it would be invisible.
 */
export function Divider() {
  const { c } = useTheme();
  return <View style={{ height: 1, backgroundColor: c.divider }} />;
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  wrap: { flexWrap: 'wrap' },
});

/** One titled box of the gallery. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { RowInset } from '#/ui/layout/rowInset';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';

/**
 * Handler for controls that are on show but have nothing to do when pressed.
 */
export const nothing = () => {};

export function Exhibit({
  title,
  children,
  wide,
}: {
  title: string;
  children: ReactNode;
  wide?: boolean;
}) {
  const { c } = useTheme();
  return (
    <View style={[styles.box, { backgroundColor: c.surface }, wide && styles.wide]}>
      <AppText heading={2} size="small" weight="600" tone="fg-3">
        {title}
      </AppText>
      <RowInset value={0}>{children}</RowInset>
    </View>
  );
}

/**
 * Boxes start at 320 and grow to fill their line, or wrap to the next. A `wide` box starts at the
 * full width and so gets a line of its own. `minWidth: 0` lets a box become narrower than its
 * content.
 */
const styles = StyleSheet.create({
  box: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 320,
    minWidth: 0,
    padding: GUTTER,
    gap: space.md,
    borderRadius: radius.xl,
  },
  wide: { flexBasis: '100%' },
});

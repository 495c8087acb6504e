/** A shortcut with an icon above its label. Several tiles share a wrapping row. */

import { StyleSheet, useWindowDimensions } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Icon, type IconName } from './Icon';
import { Tap } from './Tap';

export interface TileProps {
  icon: IconName;
  label: string;
  /** Without it the tile is disabled. */
  onPress?(): void;
  danger?: boolean;
  accessibilityLabel?: string;
}

/** Four stand side by side on a small phone; larger text puts them into two rows. */
const MIN_WIDTH = 64;

export function Tile({ icon, label, onPress, danger, accessibilityLabel }: TileProps) {
  const { c } = useTheme();
  const { fontScale } = useWindowDimensions();
  return (
    <Tap
      role="button"
      aria-label={accessibilityLabel ?? label}
      aria-disabled={!onPress}
      disabled={!onPress}
      onPress={onPress}
      style={[
        styles.tile,
        { backgroundColor: c.inset, flexBasis: MIN_WIDTH * fontScale },
        !onPress && styles.disabled,
      ]}
    >
      <Icon name={icon} color={danger ? c.danger : c.accent} />
      <AppText size="small" weight="500" numberOfLines={2} style={styles.label}>
        {label}
      </AppText>
    </Tap>
  );
}

const styles = StyleSheet.create({
  tile: {
    flexGrow: 1,
    minHeight: 72,
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.xs,
    paddingVertical: space.md,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  disabled: { opacity: 0.4 },
  label: { textAlign: 'center' },
});

/** The floating button for a list's main action, in the lower right corner of its parent. */
import { StyleSheet } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Icon } from './Icon';
import { Tap } from './Tap';

/** The space to keep free below a list's last row, so that the button never hides it. */
export const FAB_ROOM = 96;

export interface FabProps {
  label: string;
  onPress(): void;
  accessibilityLabel?: string;
}

export function Fab({ label, onPress, accessibilityLabel }: FabProps) {
  const { c } = useTheme();
  return (
    <Tap
      feedback="onFill"
      role="button"
      aria-label={accessibilityLabel ?? label}
      onPress={onPress}
      style={[styles.fab, { backgroundColor: c.accent }]}
    >
      <Icon name="plus" color={c['accent-fg']} stroke={2.2} />
      <AppText size="input" weight="600" tone="accent-fg">
        {label}
      </AppText>
    </Tap>
  );
}

const styles = StyleSheet.create({
  fab: {
    position: 'absolute',
    right: GUTTER,
    bottom: GUTTER,
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingLeft: space.lg,
    paddingRight: space.xl,
    borderRadius: radius.pill,
    overflow: 'hidden',
    boxShadow: '0 6px 18px rgba(8,10,20,0.28)',
  },
});

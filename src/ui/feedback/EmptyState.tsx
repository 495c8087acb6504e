/** What a list shows in place of rows. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

export interface EmptyStateProps {
  icon: IconName;
  title?: string;
  hint?: string;
  /**
   * Handed on whole to `Button`, so the names of these fields must match that component's props.
   */
  action?: { label: string; onPress(): void };
  /** Further buttons, below the action. */
  children?: ReactNode;
}

/** Centres itself in the height that its parent offers. */
export function EmptyState({ icon, title, hint, action, children }: EmptyStateProps) {
  const { c } = useTheme();
  // In a low window the icon tile is left out and the vertical padding shrinks, which leaves the
  // height to the texts and buttons.
  const isLow = useIsWindowLow();
  // The `!!` turns an empty text into false. Without it the empty string itself would become a
  // child of the View, and React Native allows strings only inside a Text. The row of actions is
  // left out when it would be empty, because its top margin and the block's gap would still take
  // up space.
  return (
    <View style={[styles.block, isLow && styles.low]}>
      {!isLow && (
        <View style={[styles.tile, { backgroundColor: c['accent-soft'] }]}>
          <Icon name={icon} size={28} color={c.accent} />
        </View>
      )}
      {!!title && (
        <AppText heading={2} size="title" weight="600" style={styles.text}>
          {title}
        </AppText>
      )}
      {!!hint && (
        <AppText tone="fg-2" cap="none" style={styles.text}>
          {hint}
        </AppText>
      )}
      {!!(action || children) && (
        <View style={styles.actions}>
          {action && <Button {...action} />}
          {children}
        </View>
      )}
    </View>
  );
}

/** The short form, for search results and lists in sheets. */
export function EmptyText({ children }: { children: ReactNode }) {
  // Unlike `EmptyState` it does not grow to fill its parent, so it takes only the height of its
  // text and padding.
  return (
    <AppText tone="fg-2" cap="none" style={styles.line}>
      {children}
    </AppText>
  );
}

/**
 * `low` changes only the top and bottom: `paddingVertical` wins over the general `padding` of
 * `block`, which still applies at the sides.
 */
const styles = StyleSheet.create({
  block: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    padding: space.xxl,
  },
  low: { paddingVertical: space.sm },
  tile: {
    width: 64,
    height: 64,
    marginBottom: space.sm,
    borderRadius: radius.xl,
    alignItems: 'center',
    justifyContent: 'center',
  },
  text: { maxWidth: 320, textAlign: 'center' },
  actions: { minWidth: 200, maxWidth: '100%', gap: space.sm, marginTop: space.md },
  line: { textAlign: 'center', padding: space.xl },
});

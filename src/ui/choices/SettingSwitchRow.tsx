/** A setting that is on or off: the whole row is the switch. */

import { useId } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { useRowInset } from '#/ui/layout/rowInset';
import { space } from '#/ui/theme/tokens';
import { AppSwitch } from './AppSwitch';

export interface SettingSwitchRowProps {
  label: string;
  /**
   * An empty string counts as no help: neither the second line nor the description for screen
   * readers is rendered.
   */
  help?: string;
  value: boolean;
  onChange(next: boolean): void;
  disabled?: boolean;
}

/**
 * The row keeps no state: a press reports the opposite of the current value, and the switch moves
 * only when the parent passes that back. The drawn switch ignores touches and is hidden from
 * screen readers, so the row stays the single control.
 */
export function SettingSwitchRow(props: SettingSwitchRowProps) {
  const { label, help, value, onChange, disabled } = props;
  const helpId = useId();
  // Browsers read the help by its id, the phone by the hint.
  const described = help ? { 'aria-describedby': helpId, accessibilityHint: help } : {};
  // useRowInset is a hook called inside the style array, so no early return may be placed above
  // this point, or the order of hooks would change between renders.
  return (
    <Tap
      role="switch"
      aria-label={label}
      aria-checked={value}
      aria-disabled={!!disabled}
      {...described}
      disabled={disabled}
      onPress={() => onChange(!value)}
      style={[styles.row, useRowInset(0), disabled && styles.disabled]}
    >
      <View style={styles.texts}>
        <AppText size="input" weight="600">
          {label}
        </AppText>
        {!!help && (
          <AppText id={helpId} size="meta" tone="fg-3" cap="none" style={styles.help}>
            {help}
          </AppText>
        )}
      </View>
      <View aria-hidden pointerEvents="none">
        <AppSwitch value={value} />
      </View>
    </Tap>
  );
}

/**
 * The texts take all the width the switch leaves, so long help wraps and makes the row taller than
 * 56.
 */
const styles = StyleSheet.create({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingVertical: space.sm,
  },
  disabled: { opacity: 0.5 },
  texts: { flex: 1, gap: space.xxs },
  help: { lineHeight: 17 },
});

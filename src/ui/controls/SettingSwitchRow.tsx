/** A setting that is on or off: the whole row is the switch. */
import { useId } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { SwitchFace } from './AppSwitch';
import { AppText } from './AppText';
import { Tap } from './Tap';

export interface SettingSwitchRowProps {
  label: string;
  help?: string;
  value: boolean;
  onChange(next: boolean): void;
  disabled?: boolean;
  /**
   * Applied last, so it can override the row's padding and height, and even the fade of a disabled
   * row.
   */
  style?: StyleProp<ViewStyle>;
}

/**
 * A press hands the parent the negated value and changes nothing here. If the parent ignores the
 * call, the switch stays as it was.
 */
export function SettingSwitchRow(props: SettingSwitchRowProps) {
  const { label, help, value, onChange, disabled, style } = props;
  // Unique to each row, so that several rows on one page don't point to each other's help. It is
  // created even without help, because hooks must run on every render.
  const helpId = useId();
  // Browsers read the help by its id, the phone by the hint.
  const described = help ? { 'aria-describedby': helpId, accessibilityHint: help } : {};
  return (
    <Tap
      role="switch"
      aria-label={label}
      aria-checked={value}
      aria-disabled={!!disabled}
      {...described}
      disabled={disabled}
      onPress={() => onChange(!value)}
      style={[styles.row, disabled && styles.disabled, style]}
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
        <SwitchFace value={value} />
      </View>
    </Tap>
  );
}

/**
 * Only the texts flex, so the switch keeps its size and long labels wrap beside it. The height of
 * 48 is a minimum that help text can exceed.
 */
const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingVertical: 8,
  },
  disabled: { opacity: 0.5 },
  texts: { flex: 1, gap: 2 },
  help: { lineHeight: 17 },
});

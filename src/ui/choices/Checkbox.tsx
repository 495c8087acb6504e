/** A checkbox or a single radio button with its label; the whole row takes the press. */
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { Muted } from '#/ui/controls/texts';
import { useRowInset } from '#/ui/layout/rowInset';
import { space } from '#/ui/theme/tokens';
import { CheckMark, RadioMark } from './marks';

export interface CheckboxProps {
  label: string;
  checked: boolean;
  onChange(next: boolean): void;
  /** A second line under the label. */
  help?: string;
  /** For screen readers. */
  hint?: string;
  disabled?: boolean;
  role?: 'checkbox' | 'radio';
}

export function Checkbox(props: CheckboxProps) {
  const { label, checked, onChange, help, hint, disabled, role = 'checkbox' } = props;
  const Mark = role === 'radio' ? RadioMark : CheckMark;
  return (
    <Tap
      role={role}
      aria-label={label}
      accessibilityHint={hint ?? help}
      aria-checked={checked}
      aria-disabled={!!disabled}
      disabled={disabled}
      onPress={() => onChange(!checked)}
      style={[styles.row, useRowInset(0), disabled && styles.dimmed]}
    >
      <View style={!!help && styles.besideLabel}>
        <Mark checked={checked} />
      </View>
      <View style={styles.texts}>
        <AppText size="input" weight={role === 'radio' && checked ? '600' : '400'}>
          {label}
        </AppText>
        {!!help && <Muted cap="ui">{help}</Muted>}
      </View>
    </Tap>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingVertical: space.sm,
  },
  // With a second line, the mark belongs to the first.
  besideLabel: { alignSelf: 'flex-start', marginTop: 1 },
  texts: { flex: 1 },
  dimmed: { opacity: 0.55 },
});

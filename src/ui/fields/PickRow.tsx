/** A labelled value that opens a list of options, or another picker, right below it. */
import type { ReactNode } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import type { Option } from '#/ui/choices/OptionList';
import { OptionList } from '#/ui/choices/OptionList';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { ErrorText, Label } from '#/ui/controls/texts';
import { RowInset } from '#/ui/layout/rowInset';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

export interface PickRowProps<V> {
  label: string;
  /** Leaves the label to screen readers. */
  hideLabel?: boolean;
  /** Shown while nothing is selected. */
  placeholder?: string;
  /** Defaults to the label of the selected option. */
  valueLabel?: string;
  options?: readonly Option<V>[];
  value?: V;
  onPick?(value: V): void;
  /** The caller owns this, so that a form can keep one list open at a time. */
  open: boolean;
  onToggle(): void;
  /** Shown after the options: a free-entry field, an add button, a calendar. */
  extra?: ReactNode;
  error?: string;
  /** Marks the field when the error text stands elsewhere. */
  invalid?: boolean;
  disabled?: boolean;
}

export function PickRow<V>(props: PickRowProps<V>) {
  const { label, options = [], value, onPick, open, onToggle, extra, error, disabled } = props;
  const { c } = useTheme();
  const selected = props.valueLabel ?? options.find((one) => one.value === value)?.label;
  const valueLabel = selected ?? props.placeholder ?? '';
  const edge = c[error || props.invalid ? 'danger' : open ? 'accent' : 'field-line'];
  const toggle = () => {
    Keyboard.dismiss();
    onToggle();
  };
  const pick = (picked: V) => {
    onPick?.(picked);
    onToggle();
  };
  return (
    <View style={styles.block}>
      {!props.hideLabel && <Label>{label}</Label>}
      <Tap
        role="button"
        aria-label={`${label}: ${valueLabel}`}
        aria-expanded={open}
        aria-disabled={!!disabled}
        disabled={disabled}
        onPress={toggle}
        style={[
          styles.box,
          styles.row,
          { borderColor: edge, backgroundColor: c.surface },
          disabled && styles.dimmed,
        ]}
      >
        <AppText size="input" tone={selected ? 'fg' : 'fg-3'} numberOfLines={2} style={styles.fill}>
          {valueLabel}
        </AppText>
        <Icon name={open ? 'chevronUp' : 'chevronDown'} size={18} />
      </Tap>
      {open && (
        <View style={[styles.box, { borderColor: c.divider, backgroundColor: c.surface }]}>
          {options.length > 0 && (
            <RowInset value={space.md}>
              <OptionList label={label} options={options} value={value} onChange={pick} />
            </RowInset>
          )}
          {!!extra && <View style={styles.extra}>{extra}</View>}
        </View>
      )}
      <ErrorText>{error}</ErrorText>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: space.xs },
  box: { borderWidth: 1, borderRadius: radius.md, overflow: 'hidden' },
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
  },
  fill: { flex: 1 },
  extra: { padding: space.sm },
  dimmed: { opacity: 0.6 },
});

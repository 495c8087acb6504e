/** A labelled date that opens a calendar below it. Dates are "YYYY-MM-DD" texts. */
import { Keyboard, StyleSheet, View } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { todayYmd } from '#/spaces/core/values/dates';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { ErrorText, Label } from '#/ui/controls/texts';
import { dayText } from '#/ui/fields/calendar';
import { DayPicker } from '#/ui/fields/DayPicker';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

export interface DateFieldProps {
  label: string;
  value?: string | null;
  /**
   * Called only when a day is picked, with that day. Clearing goes through `onClear` instead.
   */
  onChange(date: string): void;
  /** The caller owns this, so that a form can keep one picker open at a time. */
  open: boolean;
  /**
   * Must flip `open`: the field calls it to open the calendar and also to close it.
   */
  onToggle(): void;
  error?: string;
  /** Marks the field when the error text stands elsewhere. */
  invalid?: boolean;
  /**
   * Passed on to the calendar as they are. A `value` outside them is still shown.
   */
  min?: string;
  max?: string;
  /** Adds a clear button while there is a value. */
  onClear?(): void;
  /** Leaves the label to screen readers. */
  hideLabel?: boolean;
}

export function DateField(props: DateFieldProps) {
  const { label, value, onChange, open, onToggle, error, invalid, min, max, onClear } = props;
  const t = useT();
  const locale = useLocale();
  const { c } = useTheme();
  // Null, undefined and an empty text all count as no date. The calendar then starts from today,
  // but that is only where it opens: nothing is chosen until a day is tapped.
  const shown = value
    ? dayText(value, locale, { weekday: true, year: true })
    : t('mob.form.pickDate');
  // An error outranks the open state, so a faulty field keeps its danger edge while its calendar
  // is open.
  const edge = c[error || invalid ? 'danger' : open ? 'accent' : 'field-line'];
  // The keyboard of another field may still be up and would take the room the calendar needs.
  const toggle = () => {
    Keyboard.dismiss();
    onToggle();
  };
  // Since `onToggle` flips, it is called only when the calendar is open; otherwise clearing a
  // closed field would open it.
  const clear = () => {
    if (open) onToggle();
    onClear?.();
  };
  // Days can be tapped only while the calendar is mounted, which means `open` is true, so this
  // toggle closes it.
  const pick = (date: string) => {
    onChange(date);
    onToggle();
  };
  return (
    <View style={styles.block}>
      {!props.hideLabel && <Label>{label}</Label>}
      <View style={[styles.box, { borderColor: edge, backgroundColor: c.surface }]}>
        <Tap
          role="button"
          aria-label={`${label}: ${shown}`}
          aria-expanded={open}
          onPress={toggle}
          style={styles.button}
        >
          <Icon name="calendar" size={18} />
          <AppText size="input" tone={value ? 'fg' : 'fg-3'} style={styles.fill}>
            {shown}
          </AppText>
        </Tap>
        {!!value && onClear && (
          <IconButton icon="close" size={18} label={t('mob.form.clearDate')} onPress={clear} />
        )}
      </View>
      {open && <DayPicker value={value || todayYmd()} min={min} max={max} onPick={pick} />}
      <ErrorText>{error}</ErrorText>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: space.xs },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: 1,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  button: {
    flex: 1,
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
  },
  fill: { flex: 1 },
});

/** A month calendar with Monday first. Days are "YYYY-MM-DD" texts. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { selectedState } from '#/ui/controls/selectedState';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, TOUCH } from '#/ui/theme/tokens';
import { dayText, monthGrid, monthText, shiftMonth } from './calendar';

/**
 * Numbers of the weekdays with 0 for Sunday, used to pick the translated names. The order has to
 * match the columns of `monthGrid`, as headings and days are lined up by position alone.
 */
const WEEKDAYS = [1, 2, 3, 4, 5, 6, 0] as const;

export interface DayPickerProps {
  /** The selected day. Its month is the one shown first. */
  value: string;
  /**
   * Called with the day as text. The picker does not store the choice; the mark moves once the
   * parent passes the new `value`.
   */
  onPick(day: string): void;
  /** Inclusive bounds. */
  min?: string;
  max?: string;
}

export function DayPicker(props: DayPickerProps) {
  const t = useT();
  const locale = useLocale();
  // A shift by 0 turns the selected day into its month. This runs on the first render only, so a
  // later change of `value` moves the mark but does not turn the page.
  const [month, setMonth] = useState(() => shiftMonth(props.value, 0));
  // The grid has an empty entry where a week reaches beyond the month. Such an entry still gets a
  // cell, because the cells share the width equally and the days would otherwise slip out from
  // under their weekdays. A week is keyed by its first real day, which no other week contains. The
  // arrows ignore the bounds: months outside them can be viewed, with their days disabled.
  return (
    <View>
      <View style={styles.row}>
        <IconButton
          icon="chevronLeft"
          label={t('mob.ledger.prevMonth')}
          onPress={() => setMonth(shiftMonth(month, -1))}
        />
        <AppText aria-live="polite" size="input" weight="600" style={styles.centred}>
          {monthText(month, locale)}
        </AppText>
        <IconButton
          icon="chevronRight"
          label={t('mob.ledger.nextMonth')}
          onPress={() => setMonth(shiftMonth(month, 1))}
        />
      </View>
      <View style={styles.row}>
        {WEEKDAYS.map((weekday) => (
          <AppText key={weekday} size="meta" tone="fg-3" cap="chrome" style={styles.centred}>
            {t(`mob.ledger.wd${weekday}`)}
          </AppText>
        ))}
      </View>
      {monthGrid(month).map((week) => (
        <View key={week.find(Boolean)} style={styles.row}>
          {week.map((day, index) =>
            day ? (
              <Day key={day} day={day} {...props} />
            ) : (
              <View key={WEEKDAYS[index]} style={styles.cell} />
            ),
          )}
        </View>
      ))}
    </View>
  );
}

function Day({ day, value, onPick, min, max }: DayPickerProps & { day: string }) {
  const { c } = useTheme();
  const locale = useLocale();
  const isSelected = day === value;
  // Comparing the texts orders them by date because year, month and day stand in that order with
  // fixed widths: "2024-02-09" < "2024-02-10". A day equal to a bound stays enabled, and a missing
  // bound sets no limit.
  const disabled = (!!min && day < min) || (!!max && day > max);
  // The number shown is cut from the text: for "2024-03-07", `slice(8)` gives "07" and `Number`
  // drops the zero, leaving 7. Screen readers get the full date instead.
  return (
    <Tap
      role="button"
      aria-label={dayText(day, locale, { weekday: true, year: true })}
      {...selectedState(isSelected)}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={() => onPick(day)}
      style={[styles.cell, disabled && styles.dimmed]}
    >
      <View style={[styles.disc, isSelected && { backgroundColor: c.accent }]}>
        <AppText
          size="input"
          cap="chrome"
          weight={isSelected ? '700' : '400'}
          tone={isSelected ? 'accent-fg' : 'fg'}
        >
          {Number(day.slice(8))}
        </AppText>
      </View>
    </Tap>
  );
}

/**
 * The cell is the touch area and stretches with the column, while the disc inside has a fixed
 * size, so the mark of the selected day stays round.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  centred: { flex: 1, textAlign: 'center' },
  cell: {
    flex: 1,
    height: TOUCH,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  disc: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
  },
  dimmed: { opacity: 0.35 },
});

/** A day, counted from today, and a time of day. The caller checks the time when it is confirmed. */

import { StyleSheet, useWindowDimensions } from 'react-native';
import { clamp } from '#/base/clamp';
import { typedTime } from '#/engine/schedule/scheduleRules';
import { formatDay } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { AppText } from '#/ui/controls/AppText';
import { Stepper } from '#/ui/controls/Stepper';
import { Label } from '#/ui/controls/texts';
import { Row, Stack } from '#/ui/layout/stacks';
import { dateAhead, daysAhead, monthLater } from './calendar';
import { TextField } from './TextField';

/** One day short of a year, so that any time on the last day is still less than a year ahead. */
const MAX_DAYS_AHEAD = 364;

export interface WhenFieldsProps {
  days: number;
  /** The text of the time field, "HH:MM" when complete. */
  time: string;
  onDays(days: number): void;
  onTime(time: string): void;
  label?: string;
  minDays?: number;
}

export function WhenFields({ days, time, onDays, onTime, label, minDays = 0 }: WhenFieldsProps) {
  const t = useT();
  const { fontScale } = useWindowDimensions();
  const date = dateAhead(days);
  const isLast = days >= MAX_DAYS_AHEAD;
  const go = (next: number) => onDays(clamp(next, minDays, MAX_DAYS_AHEAD));
  return (
    <Stack gap="xs">
      <Label>{label ?? t('shared.schedule.when')}</Label>
      <Row wrap>
        <Row style={[styles.days, { minWidth: fontScale > 1 ? 220 : 190 }]}>
          <Stepper
            icon="minus"
            label={t('mob.schedule.dayBefore')}
            disabled={days <= minDays}
            onStep={() => go(days - 1)}
          />
          <AppText aria-live="polite" size="input" weight="600" style={styles.day}>
            {formatDay(date)}
          </AppText>
          <Stepper
            icon="plus"
            label={t('mob.schedule.dayAfter')}
            disabled={isLast}
            onStep={() => go(days + 1)}
          />
        </Row>
        <TextField
          aria-label={t('mob.schedule.time')}
          value={time}
          onChangeText={(text) => onTime(typedTime(text))}
          keyboardType="number-pad"
          maxLength={5}
          selectTextOnFocus
          placeholder="09:00"
          style={{ width: fontScale > 1 ? 88 : 72 }}
          inputStyle={styles.time}
        />
      </Row>
      <ChipRow>
        <Chip label={t('mob.schedule.plusWeek')} disabled={isLast} onPress={() => go(days + 7)} />
        <Chip
          label={t('mob.schedule.plusMonth')}
          disabled={isLast}
          onPress={() => go(daysAhead(monthLater(date)))}
        />
      </ChipRow>
    </Stack>
  );
}

const styles = StyleSheet.create({
  // The time field moves to a line of its own when the month's name would not fit beside it.
  days: { flex: 1 },
  day: { flex: 1, textAlign: 'center' },
  time: { paddingHorizontal: 0, textAlign: 'center', fontVariant: ['tabular-nums'] },
});

/** The due date of a task: none, or a day with an optional time. */
import { useT } from '#/i18n/t';
import { addDays, todayYmd } from '#/spaces/core/values/dates';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Label, Muted } from '#/ui/controls/texts';
import { WhenFields } from '#/ui/fields/WhenFields';
import { Stack } from '#/ui/layout/stacks';
import { type DueValue, whenFieldsProps } from './taskDraft';

/**
 * The index of a key is also its distance from today in days, so the order carries meaning: index
 * 0 is today and index 1 is tomorrow.
 */
const QUICK_DAYS = ['shared.space.ui.today', 'shared.space.ui.tomorrow'] as const;

export interface DueFieldsProps {
  value: DueValue;
  /**
   * Gets the whole value each time. A quick day keeps the time already typed, while the chip for
   * no date empties the time too.
   */
  onChange(value: DueValue): void;
  /** The date that the task had before. */
  original?: string | null;
  /**
   * Greys out the chips and also leaves out the day and time fields.
   */
  disabled?: boolean;
}

export function DueFields({ value, onChange, original = null, disabled }: DueFieldsProps) {
  const t = useT();
  const label = t('mob.space.task.due');
  // Reads the clock when it is called, so a press after midnight stores the day that is right
  // then, even if the chip was rendered before. On 2026-03-10, dateIn(1) gives 2026-03-11.
  const dateIn = (days: number) => addDays(todayYmd(), days);
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <ChipRow role="radiogroup" label={label}>
        <Chip
          role="radio"
          label={t('mob.space.task.noDate')}
          on={!value.date}
          disabled={disabled}
          onPress={() => onChange({ date: null, time: '' })}
        />
        {QUICK_DAYS.map((key, days) => (
          <Chip
            key={key}
            role="radio"
            label={t(key)}
            on={value.date === dateIn(days)}
            disabled={disabled}
            onPress={() => onChange({ ...value, date: dateIn(days) })}
          />
        ))}
      </ChipRow>
      {!!value.date && !disabled && (
        <WhenFields
          label={t('mob.space.task.dueDay')}
          {...whenFieldsProps(value, original, onChange)}
        />
      )}
      {!!value.date && <Muted>{t('mob.space.task.reminderHint')}</Muted>}
    </Stack>
  );
}

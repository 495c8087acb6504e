/** The due date of a task: none, or a day with an optional time. */
import { useT } from '#/i18n/t';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Label, Muted } from '#/ui/controls/texts';
import { WhenFields } from '#/ui/fields/WhenFields';
import { Stack } from '#/ui/layout/stacks';
import type { DueValue } from './taskDraft';

const QUICK_DAYS = ['shared.space.ui.today', 'shared.space.ui.tomorrow'];

export interface DueFieldsProps {
  value: DueValue;
  onChange(value: DueValue): void;
  /** The earliest day on offer, counted from today. */
  floor?: number;
  disabled?: boolean;
}

export function DueFields({ value, onChange, floor, disabled }: DueFieldsProps) {
  const t = useT();
  const change = (part: Partial<DueValue>) => onChange({ ...value, ...part });
  const label = t('mob.space.task.due');
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <ChipRow role="radiogroup" label={label}>
        <Chip
          role="radio"
          label={t('mob.space.task.noDate')}
          on={!value.on}
          disabled={disabled}
          onPress={() => change({ on: false, time: '' })}
        />
        {QUICK_DAYS.map((key, days) => (
          <Chip
            key={key}
            role="radio"
            label={t(key)}
            on={value.on && value.days === days}
            disabled={disabled}
            onPress={() => change({ on: true, days })}
          />
        ))}
      </ChipRow>
      {value.on && !disabled && (
        <WhenFields
          label={t('mob.space.task.dueDay')}
          minDays={floor}
          days={value.days}
          time={value.time}
          onDays={(days) => change({ days })}
          onTime={(time) => change({ time })}
        />
      )}
      {value.on && <Muted>{t('mob.space.task.reminderHint')}</Muted>}
    </Stack>
  );
}

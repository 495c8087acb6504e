/** Lets a question depend on the answer to an earlier one. */
import { useT } from '#/i18n/t';
import { conditionValues } from '#/spaces/core/ops/questionRules';
import type { FieldCondition, FormField } from '#/spaces/core/types';
import { CONDITION_KINDS } from '#/spaces/core/values/kinds';
import { conditionValueText } from '#/spaces/forms/answerDisplayText';
import { Checkbox } from '#/ui/choices/Checkbox';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Muted } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';

export interface ConditionProps {
  /**
   * Null means that the question is always asked, and shows as an unticked box.
   */
  value: FieldCondition | null;
  /**
   * Built fields, not drafts, in the order of the form. A condition can only point upwards.
   */
  earlier: readonly FormField[];
  onChange(condition: FieldCondition | null): void;
}

export function Condition({ value: condition, earlier, onChange }: ConditionProps) {
  const t = useT();
  const candidates = earlier.filter(({ kind }) => CONDITION_KINDS.includes(kind));
  // An existing condition is still shown when no candidate is left, for instance after its
  // question changed kind; otherwise it couldn't be unticked. The note appears only if there are
  // earlier questions but none is suitable. The first question shows nothing at all.
  if (!condition && candidates.length === 0)
    return earlier.length > 0 && <Muted>{t('mob.form.cond.none')}</Muted>;

  const candidate = (id?: string) => candidates.find((field) => field.id === id);
  // Undefined when the condition points to a question that is no longer above this one or no
  // longer suitable. The row of values is then empty.
  const tested = candidate(condition?.field);
  // A value belongs to the question it was chosen for, so changing the question resets it to the
  // first possible one, while "is" or "is not" is kept. A condition with `ne` on a yes-or-no
  // question becomes `ne` with the first option of the newly chosen one. Without a field the
  // condition is removed, which is how unticking works.
  function dependOn(field: FormField | undefined) {
    const op = condition?.op ?? 'eq';
    onChange(field ? { field: field.id, op, value: conditionValues(field)[0] ?? '' } : null);
  }
  return (
    <Stack gap="xs">
      <Checkbox
        label={t('mob.form.condition')}
        checked={!!condition}
        onChange={(isOn) => dependOn(isOn ? candidates[0] : undefined)}
      />
      {condition && (
        <>
          <ChipChoice
            scroll
            label={t('mob.form.cond.question')}
            options={candidates.map(({ id, label }) => ({ value: id, label: label || id }))}
            value={condition.field}
            onChange={(id) => dependOn(candidate(id))}
          />
          <ChipChoice<FieldCondition['op']>
            options={[
              { value: 'eq', label: t('mob.form.cond.is') },
              { value: 'ne', label: t('mob.form.cond.isNot') },
            ]}
            value={condition.op}
            onChange={(op) => onChange({ ...condition, op })}
          />
          <ChipChoice
            scroll
            options={(tested ? conditionValues(tested) : []).map((value) => ({
              value,
              label: conditionValueText(tested, value),
            }))}
            value={condition.value}
            onChange={(value) => onChange({ ...condition, value })}
          />
        </>
      )}
    </Stack>
  );
}

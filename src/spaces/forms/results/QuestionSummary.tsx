/** One question for the form's maker: how it is set up, and the counts of the members' answers. */
import { formatDecimal, formatNumber } from '#/i18n/formats';
import { getLocale } from '#/i18n/locale';
import { t, useT } from '#/i18n/t';
import { stats, type TallyRow, tally } from '#/spaces/core/forms/formQueries';
import type { FieldCondition, Form, FormField, FormState } from '#/spaces/core/types';
import { numberText } from '#/spaces/core/values/numbers';
import { answerDisplayText, conditionValueText } from '#/spaces/forms/answerDisplayText';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { ProgressBar } from '#/ui/feedback/ProgressBar';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';

/**
 * The condition names the question it tests by id, so the label is looked up in the same form. If
 * no field has that id, the id itself stands in the sentence.
 */
function conditionNote({ fields }: Form, { field: id, op, value }: FieldCondition): string {
  const tested = fields.find((field) => field.id === id);
  return t('mob.form.cond.note', {
    q: tested?.label ?? id,
    op: t(op === 'eq' ? 'mob.form.cond.is' : 'mob.form.cond.isNot'),
    v: conditionValueText(tested, value),
  });
}

/**
 * The row for free answers has no option text to show, so it gets a fixed label before the option
 * is looked at.
 */
function rowLabel(field: FormField, { option, other }: TallyRow): string {
  if (other) return t('mob.form.other');
  // A tally row holds its option as text, while a rating is displayed from a number: "4" becomes 4
  // first.
  return answerDisplayText(field, field.kind === 'rating' ? Number(option) : option);
}

export interface QuestionSummaryProps {
  state: FormState;
  form: Form;
  field: FormField;
  /** From 1. */
  position: number;
  /**
   * The divisor for the bars: 3 answers of 12 responses fill 0.25. At 0 the counts stand without
   * bars, which also avoids dividing by zero.
   */
  responseCount: number;
}

export function QuestionSummary(props: QuestionSummaryProps) {
  const { state, form, field, position, responseCount } = props;
  const t = useT();
  // May be undefined, and may have a count of 0. The line with average and spread is left out in
  // both cases, as there is nothing to average.
  const figures = stats(state, form.id, field);
  const shown = (answer: number) => numberText(answer, getLocale());
  const required = field.required ? ` (${t('mob.form.requiredTag')})` : '';
  return (
    <Card>
      <Stack gap="xxs">
        <AppText size="input" weight="600">{`${position}. ${field.label}${required}`}</AppText>
        <Muted>{t(`mob.form.kind.${field.kind}`)}</Muted>
        {!!field.help && <Muted>{field.help}</Muted>}
        {field.showIf && <Muted>{conditionNote(form, field.showIf)}</Muted>}
      </Stack>
      {tally(state, form.id, field)?.map((row) => (
        <Stack key={row.option} gap="xs">
          <AppText>{`${rowLabel(field, row)}: ${formatNumber(row.count)}`}</AppText>
          {responseCount > 0 && (
            <ProgressBar value={row.count / responseCount} label={rowLabel(field, row)} />
          )}
        </Stack>
      ))}
      {!!figures?.count && (
        <AppText>
          {t('mob.form.avg', { avg: formatDecimal(figures.avg, 2), n: figures.count })}
          {' · '}
          {t('mob.form.spread', { min: shown(figures.min), max: shown(figures.max) })}
        </AppText>
      )}
    </Card>
  );
}

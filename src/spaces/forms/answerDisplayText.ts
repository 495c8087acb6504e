/** How an answer reads on screen. Answers from a public link may be anything. */
import { getLocale } from '#/i18n/locale';
import { t } from '#/i18n/t';
import { answerText } from '#/spaces/core/forms/answers';
import { isWhole } from '#/spaces/core/ops/fieldRules';
import { RATING_SCALE } from '#/spaces/core/ops/limits';
import type { FormField } from '#/spaces/core/types';
import { numberText } from '#/spaces/core/values/numbers';

export function answerDisplayText(field: FormField, value: unknown): string {
  const { kind, max: stars = RATING_SCALE.default } = field;
  if (kind === 'yesno' && value === 'yes') return t('mob.form.yes');
  if (kind === 'yesno' && value === 'no') return t('mob.form.no');
  if (kind === 'rating' && typeof value === 'number' && isWhole(value, 1, stars))
    return `${'★'.repeat(value)}${'☆'.repeat(stars - value)} (${value}/${stars})`;
  return typeof value === 'number' ? numberText(value, getLocale()) : answerText(value);
}

/** One of the answers that a condition can name. A rating stays a plain number here. */
export const conditionValueText = (field: FormField | undefined, value: string) =>
  field ? answerDisplayText(field, value) : value;

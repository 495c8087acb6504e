/** The texts for a question's limits, and for an answer that doesn't fit. */
import { getLocale } from '#/i18n/locale';
import { keyIn, t } from '#/i18n/t';
import type { AnswerProblem } from '#/spaces/core/forms/answerProblem';
import type { FormField } from '#/spaces/core/types';
import type { FieldKind } from '#/spaces/core/values/kinds';
import { numberText } from '#/spaces/core/values/numbers';

export const problemText = (problem: AnswerProblem) => t(`mob.form.err.${problem}`);

const LENGTH_HINTS = { both: 'rangeChars', min: 'minChars', max: 'maxChars' };
/**
 * A kind that is missing here gets no hint for min and max.
 */
const HINTS: Partial<Record<FieldKind, typeof LENGTH_HINTS>> = {
  text: LENGTH_HINTS,
  longtext: LENGTH_HINTS,
  number: { both: 'range', min: 'min', max: 'max' },
  multi: { both: 'pickRange', min: 'pickMin', max: 'pickMax' },
};

export function limitHints({ kind, min, max, integer }: FormField): string[] {
  // The hint about whole numbers doesn't depend on the limits, so it is returned even when neither
  // is set.
  const hints = integer ? [t('mob.form.hint.integer')] : [];
  const names = HINTS[kind];
  if (!names || (min === undefined && max === undefined)) return hints;
  // One limit picks its own text, two share one: a multi with only min 2 uses `pickMin`, with min
  // 2 and max 4 `pickRange`.
  const name = min === undefined ? names.max : max === undefined ? names.min : names.both;
  // A missing limit is formatted as 0; the name chosen above tells which ends are set.
  const shown = (limit = 0) => numberText(limit, getLocale());
  return [...hints, t(keyIn('mob.form.hint', name), { min: shown(min), max: shown(max) })];
}

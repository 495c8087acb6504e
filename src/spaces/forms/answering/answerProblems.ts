/** Says why an answer doesn't fit its question, and which limits a question has. */
import { formatNumber } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Answer, FormField } from '#/spaces/core/types';
import type { FieldKind } from '#/spaces/core/values/kinds';

/**
 * For these kinds the name of the kind is also the name of the problem. A kind added here widens
 * `AnswerProblem` and needs a message of its own.
 */
const FORMAT_KINDS = ['email', 'url', 'phone', 'date', 'time'] as const;

/**
 * Each value is the last part of a message key in `problemText`, so renaming one means renaming
 * its text.
 */
export type AnswerProblem =
  | 'required'
  | 'tooShort'
  | 'tooLong'
  | 'number'
  | 'integer'
  | 'range'
  | 'picks'
  | 'invalid'
  | (typeof FORMAT_KINDS)[number];

/** The most characters of a short or long text answer. */
export const longestText = ({ kind, max }: FormField) =>
  max ?? (kind === 'text' ? LIMITS.textAnswer : LIMITS.answerText);

/**
 * Counts code points, not UTF-16 units: two emoji are 2 characters here, too short for a minimum
 * of 3, although their `length` is 4. A text of fitting length was refused for another reason,
 * such as a line break in a short text, and becomes 'invalid'.
 */
function textProblem(field: FormField, text: string): AnswerProblem {
  const length = codePointCount(text);
  if (length < (field.min ?? 0)) return 'tooShort';
  return length > longestText(field) ? 'tooLong' : 'invalid';
}

/**
 * The order decides which problem is named. NaN stops at 'number', and 10.5 for a whole number of
 * at most 9 is reported as 'integer' before its range is looked at. Missing limits become
 * infinite, so they refuse nothing.
 */
function numberProblem(field: FormField, value: Answer): AnswerProblem {
  const { integer, min = -Infinity, max = Infinity } = field;
  if (typeof value !== 'number' || !Number.isFinite(value)) return 'number';
  if (integer && !Number.isInteger(value)) return 'integer';
  return value < min || value > max ? 'range' : 'invalid';
}

/** For an answer that is known not to fit; undefined stands for a missing one. */
export function answerProblem(field: FormField, value: Answer | undefined): AnswerProblem {
  // These defaults serve the count of picks below; the text and number checks read the limits from
  // the field themselves. One pick with a minimum of 2 gives 'picks'.
  const { kind, min = 1, max = Infinity } = field;
  if (value === undefined) return 'required';
  if (kind === 'text' || kind === 'longtext') return textProblem(field, String(value));
  if (kind === 'number') return numberProblem(field, value);
  if (Array.isArray(value) && (value.length < min || value.length > max)) return 'picks';
  // A refused time gives 'time'; a kind without a problem of its own, such as a dropdown, gives
  // 'invalid'.
  return FORMAT_KINDS.find((known) => known === kind) ?? 'invalid';
}

export const problemText = (problem: AnswerProblem) => t(`mob.form.err.${problem}`);

const LENGTH_HINTS = { both: 'rangeChars', min: 'minChars', max: 'maxChars' };
/**
 * The values are the last part of a hint key. A kind without an entry gets no hint about limits,
 * even if its field has a maximum.
 */
const HINTS: Partial<Record<FieldKind, typeof LENGTH_HINTS>> = {
  text: LENGTH_HINTS,
  longtext: LENGTH_HINTS,
  number: { both: 'range', min: 'min', max: 'max' },
  multi: { both: 'pickRange', min: 'pickMin', max: 'pickMax' },
};

/**
 * Gives up to two sentences, first that the number must be whole, then its limits. Limits are
 * compared with undefined, because a minimum of 0 is a real limit.
 */
export function limitHints({ kind, min, max, integer }: FormField): string[] {
  const hints = integer ? [t('mob.form.hint.integer')] : [];
  const names = HINTS[kind];
  if (!names || (min === undefined && max === undefined)) return hints;
  // A minimum of 3 alone picks the `min` wording, and both limits together pick the one for a
  // range. The limit that isn't set is still formatted below, as 0.
  const name = min === undefined ? names.max : max === undefined ? names.min : names.both;
  const limits = { min: formatNumber(min ?? 0), max: formatNumber(max ?? 0) };
  return [...hints, t(`mob.form.hint.${name}`, limits)];
}

/** Whether an answer fits its question, and why not. Every client must decide it alike. */
import { codePointCount } from '#/model/chats/limits';
import { isNumber, isWhole } from '#/spaces/core/ops/fieldRules';
import { LIMITS, RATING_SCALE } from '#/spaces/core/ops/limits';
import type { FormField } from '#/spaces/core/types';
import { isHhmm, isYmd } from '#/spaces/core/values/dates';
import type { FieldKind } from '#/spaces/core/values/kinds';
import { hasUnsafeCharacter, isLongerThan } from '#/spaces/core/values/texts';
import { isEmail, isPhone, isWebAddress } from './answerFormats';

export type AnswerProblem =
  | 'required'
  | 'tooShort'
  | 'tooLong'
  | 'number'
  | 'integer'
  | 'range'
  | 'picks'
  | 'email'
  | 'url'
  | 'phone'
  | 'date'
  | 'time'
  | 'invalid';

/**
 * Runs only on answers that are not blank; undefined means that the answer fits.
 */
type Check = (value: unknown, field: FormField) => AnswerProblem | undefined;

const isSingleLine = (text: string) =>
  !hasUnsafeCharacter(text) && !/[\t\r\n\u2028\u2029]/.test(text);

/** The most characters of a short or long text answer. */
export const longestText = ({ kind, max = Infinity }: FormField) =>
  Math.min(max, kind === 'text' ? LIMITS.textAnswer : LIMITS.answerText);

const textCheck: Check = (value, field) => {
  if (typeof value !== 'string') return 'invalid';
  // Counts code points, so an emoji made of one surrogate pair is one character, not two.
  const length = codePointCount(value);
  if (length < (field.min ?? 0)) return 'tooShort';
  if (length > longestText(field)) return 'tooLong';
  const isSafe = field.kind === 'text' ? isSingleLine(value) : !hasUnsafeCharacter(value);
  return isSafe ? undefined : 'invalid';
};

const numberCheck: Check = (value, { integer, min = -Infinity, max = Infinity }) => {
  // `Number.isFinite` does not convert, so the text "5" is refused here, as are NaN and Infinity.
  // The comparisons below can therefore rely on a real number.
  if (!Number.isFinite(value)) return 'number';
  if (integer && !Number.isInteger(value)) return 'integer';
  if ((value as number) < min || (value as number) > max) return 'range';
  return isNumber(value) ? undefined : 'invalid';
};

function isOption(value: unknown, { options, other }: FormField): boolean {
  if (typeof value !== 'string') return false;
  if (options?.includes(value)) return true;
  // An answer outside the options needs `other`, and must come already trimmed and on one line;
  // nothing is corrected here.
  const isTidy = value !== '' && value === value.trim() && isSingleLine(value);
  return Boolean(other) && isTidy && !isLongerThan(value, LIMITS.textAnswer);
}

const picksCheck: Check = (list, field) => {
  if (!Array.isArray(list)) return 'invalid';
  const { min = 1, max = Infinity, options = [] } = field;
  if (!isWhole(list.length, min, max)) return 'picks';
  // At most one entry may be missing from the options. With options A and B and `other` set, ["A",
  // "x"] fits, ["x", "y"] does not, and ["A", "A"] fails as a duplicate.
  const others = list.filter((entry) => !options.includes(entry));
  const isDistinct = new Set(list).size === list.length;
  const fits = isDistinct && others.length <= 1 && others.every((entry) => isOption(entry, field));
  return fits ? undefined : 'invalid';
};

/** For kinds that have only one problem. */
const passing =
  (
    fits: (value: unknown, field: FormField) => boolean,
    problem: AnswerProblem = 'invalid',
  ): Check =>
  (value, field) =>
    fits(value, field) ? undefined : problem;

/**
 * The type is tested first, because the format checks call string methods on the value.
 */
const inFormat = (fits: (text: string) => boolean, problem: AnswerProblem) =>
  passing((value) => typeof value === 'string' && fits(value), problem);

/**
 * The `Record` type makes the compiler demand a check for each new kind.
 */
const CHECKS: Record<FieldKind, Check> = {
  // A section takes no answer, so anything that is not blank is invalid.
  section: () => 'invalid',
  text: textCheck,
  longtext: textCheck,
  number: numberCheck,
  rating: passing((value, { max }) => isWhole(value, 1, max ?? RATING_SCALE.default)),
  date: passing(isYmd, 'date'),
  time: passing(isHhmm, 'time'),
  email: inFormat(isEmail, 'email'),
  phone: inFormat(isPhone, 'phone'),
  url: inFormat(isWebAddress, 'url'),
  yesno: passing((value) => value === 'yes' || value === 'no'),
  choice: passing(isOption),
  dropdown: passing(isOption),
  multi: picksCheck,
};

/**
 * Zero, false, null and a text of spaces are not blank and go through the check of their kind.
 */
export const isBlank = (value: unknown) =>
  value === undefined || value === '' || (Array.isArray(value) && value.length === 0);

export function answerProblem(field: FormField, value: unknown): AnswerProblem | undefined {
  // A blank answer skips the check, so an optional question with a minimum can still be left
  // empty.
  if (!isBlank(value)) return CHECKS[field.kind](value, field);
  return field.required && field.kind !== 'section' ? 'required' : undefined;
}

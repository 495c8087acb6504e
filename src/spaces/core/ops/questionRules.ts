/** The field rules for a form's questions and for the shape of a response's answers. */
import { isRecord } from '#/base/json';
import type { Answer, Answers, FormField, JsonObject } from '#/spaces/core/types';
import { CONDITION_KINDS, FIELD_KINDS, hasOptions } from '#/spaces/core/values/kinds';
import { cleanText, isLongerThan } from '#/spaces/core/values/texts';
import {
  cleanLines,
  Invalid,
  isNumber,
  isWhole,
  multilineText,
  nonEmptyText,
  type Rule,
} from './fieldRules';
import { LIMITS, RATING_SCALE } from './limits';

const QUESTION_KEYS = 'id kind label required help options other min max integer showIf'.split(' ');
const CONDITION_KEYS = ['field', 'op', 'value'];

/**
 * Names such as `constructor` and `__proto__` match this pattern, so code that looks up answers by
 * question id must not fall through to an object's prototype.
 */
const isQuestionId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,24}$/.test(value);

/**
 * Missing keys pass; only unknown ones fail. Callers still have to test the values they read.
 */
const hasOnlyKeys = (value: unknown, keys: string[]): value is JsonObject =>
  isRecord(value) && Object.keys(value).every((key) => keys.includes(key));

/** The answers that a condition on this question may name. */
export function conditionValues({
  kind,
  max = RATING_SCALE.default,
  options = [],
}: FormField): string[] {
  // The values are strings even for a rating: with `max` 3 they are '1', '2' and '3'. A kind
  // without options gives an empty list, so no condition value fits it.
  if (kind === 'yesno') return ['yes', 'no'];
  return kind === 'rating' ? Array.from({ length: max }, (_, index) => String(index + 1)) : options;
}

export const conditionValueFits = (question: FormField, value: string) =>
  conditionValues(question).includes(value);

/**
 * What a limit bounds depends on the kind: the length of a text, the number of choices of a
 * `multi`, the value of a number. With 3 options and `other`, a `multi` takes limits from 1 to 4.
 * Kinds not named here take no limit at all.
 */
function limitFits({ kind, options = [], other }: FormField, limit: unknown): boolean {
  if (kind === 'text') return isWhole(limit, 1, LIMITS.textAnswer);
  if (kind === 'longtext') return isWhole(limit, 1, LIMITS.answerText);
  if (kind === 'multi') return isWhole(limit, 1, options.length + (other ? 1 : 0));
  if (kind === 'rating') return isWhole(limit, RATING_SCALE.min, RATING_SCALE.max);
  return kind === 'number' && isNumber(limit);
}

/** Whether a question of this kind may have these limits; an undefined limit is absent. */
export function limitsFit(question: FormField, min: unknown, max: unknown): boolean {
  // A rating has a settable top only, so a `min` refuses it.
  if (question.kind === 'rating' && min !== undefined) return false;
  // Each limit is tested alone first, which also proves it a number for the comparison below.
  // Equal limits are allowed.
  if ([min, max].some((limit) => limit !== undefined && !limitFits(question, limit))) return false;
  return min === undefined || max === undefined || (min as number) <= (max as number);
}

/** Copies one part of the input into the question, or returns false when that part is invalid. */
type Step = (question: FormField, input: JsonObject, earlier: FormField[]) => boolean;

/**
 * Stores the flag only when it is true. False is valid input but leaves the key absent, so false
 * and a missing flag give the same question.
 */
function takeFlag(question: FormField, name: 'required' | 'other' | 'integer', value: unknown) {
  if (value === true) question[name] = true;
  return value === undefined || typeof value === 'boolean';
}

/**
 * A section can't be required, though an explicit `required: false` on it passes.
 */
const takeRequired: Step = (question, { required }) =>
  !(required && question.kind === 'section') && takeFlag(question, 'required', required);

/**
 * The default covers only a missing help text; null reaches the rule and refuses the question.
 * Help that cleans to nothing leaves the key absent.
 */
const takeHelp: Step = (question, { help = '' }) => {
  const cleaned = multilineText(LIMITS.fieldHelp)(help);
  if (cleaned instanceof Invalid) return false;
  if (cleaned) question.help = cleaned;
  return true;
};

const takeOptions: Step = (question, { options, other }) => {
  if (!hasOptions(question.kind)) return options === undefined && other === undefined;
  if (!Array.isArray(options) || !isWhole(options.length, 2, LIMITS.formOptions)) return false;
  const cleaned = cleanLines(options, LIMITS.optionText, 'bad_fields');
  // Duplicates are looked for after cleaning, so two options that become equal by it refuse the
  // question. Otherwise an answer or a condition could not tell them apart.
  if (cleaned instanceof Invalid || new Set(cleaned).size < cleaned.length) return false;
  question.options = cleaned;
  return takeFlag(question, 'other', other);
};

/**
 * Relies on `takeOptions` having run, since the limits of a `multi` depend on the stored options
 * and `other`. The raw values go to `limitsFit`, so a `min` of '3' is refused and not just
 * skipped. Storing before the test does no harm, because `cleanQuestion` drops a question that
 * fails.
 */
const takeLimits: Step = (question, { min, max }) => {
  if (typeof min === 'number') question.min = min;
  if (typeof max === 'number') question.max = max;
  return limitsFit(question, min, max);
};

const takeInteger: Step = (question, { integer }) =>
  question.kind === 'number' ? takeFlag(question, 'integer', integer) : integer === undefined;

/**
 * `earlier` holds just the questions already accepted, so a condition can't name its own question
 * or a later one, and conditions can't form a circle.
 */
const takeCondition: Step = (question, { showIf }, earlier) => {
  if (showIf === undefined) return true;
  if (!hasOnlyKeys(showIf, CONDITION_KEYS)) return false;
  const { op } = showIf;
  const tested = earlier.find(({ id }) => id === showIf.field);
  const value = nonEmptyText(LIMITS.optionText)(showIf.value);
  if (!tested || !CONDITION_KINDS.includes(tested.kind) || value instanceof Invalid) return false;
  if (op !== 'eq' && op !== 'ne') return false;
  question.showIf = { field: tested.id, op, value };
  // The value must be an answer that the tested question can have: a rating with `max` 5 takes '5'
  // but not '6', and the number 5 is refused above as no text.
  return conditionValueFits(tested, value);
};

/** In the order of a question's keys. */
const STEPS = [takeRequired, takeHelp, takeOptions, takeLimits, takeInteger, takeCondition];

/**
 * The id, kind and label are settled first, because the steps read `kind` and write into the new
 * question. The first step that returns false ends the run, and the half-filled question is thrown
 * away.
 */
function cleanQuestion(input: unknown, earlier: FormField[]): FormField | undefined {
  if (!hasOnlyKeys(input, QUESTION_KEYS)) return undefined;
  const { id } = input;
  const kind = FIELD_KINDS.find((known) => known === input.kind);
  const label = nonEmptyText(LIMITS.fieldLabel)(input.label);
  if (!isQuestionId(id) || earlier.some((other) => other.id === id)) return undefined;
  if (!kind || label instanceof Invalid) return undefined;
  const question: FormField = { id, kind, label };
  return STEPS.every((step) => step(question, input, earlier)) ? question : undefined;
}

/**
 * One bad question refuses the whole list. Each accepted question joins `kept` before the next is
 * read, which is how repeated ids and forward conditions are found.
 */
export const questions: Rule<FormField[]> = (value) => {
  const invalid = new Invalid('bad_fields');
  if (!Array.isArray(value) || !isWhole(value.length, 1, LIMITS.formFields)) return invalid;
  const kept: FormField[] = [];
  for (const input of value) {
    const question = cleanQuestion(input, kept);
    if (!question) return invalid;
    kept.push(question);
  }
  return kept;
};

const isListEntry = (value: unknown): value is string =>
  typeof value === 'string' && !isLongerThan(value, LIMITS.textAnswer);

/**
 * Checks the shape alone, without knowing the question: a number stays, a list is cleaned entry by
 * entry, and everything else must be text. A boolean or an object therefore fails.
 */
function cleanAnswer(value: unknown): Answer | Invalid {
  if (isNumber(value)) return value;
  if (!Array.isArray(value)) return multilineText(LIMITS.answerText)(value);
  // One more than the options leaves room for an "other" answer.
  const fits = value.length <= LIMITS.formOptions + 1 && value.every(isListEntry);
  return fits ? value.map((entry) => cleanText(entry)) : new Invalid('bad_answers');
}

export const answers: Rule<Answers> = (value) => {
  const invalid = new Invalid('bad_answers');
  if (!isRecord(value) || Object.keys(value).length > LIMITS.formFields) return invalid;
  // Without a prototype, `__proto__` is a plain key. On an ordinary object the assignment below
  // would not store that answer.
  const kept: Answers = Object.create(null);
  for (const [id, given] of Object.entries(value)) {
    const answer = cleanAnswer(given);
    if (!isQuestionId(id) || answer instanceof Invalid) return invalid;
    kept[id] = answer;
  }
  return kept;
};

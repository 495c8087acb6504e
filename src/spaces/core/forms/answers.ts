/** Which questions of a form show and which answers they accept, for the screen and the replay. */
import { codePointCount } from '#/model/chats/limits';
import { isNumber, isWhole } from '#/spaces/core/ops/fieldRules';
import { LIMITS, RATING_SCALE } from '#/spaces/core/ops/limits';
import type { Answer, Answers, FieldCondition, Form, FormField } from '#/spaces/core/types';
import { isHhmm, isYmd } from '#/spaces/core/values/dates';
import { hasUnsafeCharacter, isLongerThan } from '#/spaces/core/values/texts';
import { isEmail, isPhone, isWebAddress } from './answerFormats';

type Questions = Pick<Form, 'fields'>;
type Given = Readonly<Record<string, unknown>>;

/** Ignores inherited members, because a question may be named `constructor`. */
export const answerOf = <V>(
  answers: Readonly<Record<string, V>>,
  fieldId: string,
): V | undefined => (Object.hasOwn(answers, fieldId) ? answers[fieldId] : undefined);

/** An answer from a public link can be any JSON, and `String` throws on `{"toString": 0}`. */
const valueText = (value: unknown) =>
  value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? '');

export const answerText = (value: unknown): string =>
  Array.isArray(value) ? value.map(valueText).join('; ') : valueText(value);

const isBlank = (value: unknown) =>
  value === undefined || value === '' || (Array.isArray(value) && value.length === 0);

const isSingleLine = (text: string) =>
  !hasUnsafeCharacter(text) && !/[\t\r\n\u2028\u2029]/.test(text);

const lengthFits = (text: string, { min = 0, max = Infinity }: FormField, limit: number) =>
  isWhole(codePointCount(text), min, Math.min(max, limit));

function isOption({ options, other }: FormField, value: unknown): boolean {
  if (typeof value !== 'string') return false;
  if (options?.includes(value)) return true;
  const isTidy = value !== '' && value === value.trim() && isSingleLine(value);
  return Boolean(other) && isTidy && !isLongerThan(value, LIMITS.textAnswer);
}

function listFits(field: FormField, list: unknown[]): boolean {
  const { min = 1, max = Infinity, options = [] } = field;
  const others = list.filter((entry) => !options.includes(entry as string));
  const isDistinct = new Set(list).size === list.length;
  if (!isDistinct || !isWhole(list.length, min, max) || others.length > 1) return false;
  return others.every((entry) => isOption(field, entry));
}

function numberFits({ kind, integer, min = -Infinity, max }: FormField, value: number): boolean {
  if (kind === 'rating') return isWhole(value, 1, max ?? RATING_SCALE.default);
  if (kind !== 'number' || (integer && !Number.isInteger(value))) return false;
  return value >= min && value <= (max ?? Infinity);
}

const TEXT_CHECKS: Partial<Record<FormField['kind'], (text: string, field: FormField) => boolean>> =
  {
    text: (text, field) => isSingleLine(text) && lengthFits(text, field, LIMITS.textAnswer),
    longtext: (text, field) =>
      !hasUnsafeCharacter(text) && lengthFits(text, field, LIMITS.answerText),
    date: isYmd,
    time: isHhmm,
    email: isEmail,
    phone: isPhone,
    url: isWebAddress,
    yesno: (text) => text === 'yes' || text === 'no',
    choice: (text, field) => isOption(field, text),
    dropdown: (text, field) => isOption(field, text),
  };

export function fits(field: FormField, value: unknown): boolean {
  if (isBlank(value)) return field.kind === 'section' || !field.required;
  if (Array.isArray(value)) return field.kind === 'multi' && listFits(field, value);
  if (isNumber(value)) return numberFits(field, value);
  return typeof value === 'string' && (TEXT_CHECKS[field.kind]?.(value, field) ?? false);
}

function holds({ op, value }: FieldCondition, answer: Answer | undefined): boolean {
  const matches = Array.isArray(answer)
    ? answer.includes(value)
    : answer !== undefined && String(answer) === value;
  return matches === (op === 'eq');
}

/** Goes through the questions in order. A condition sees only earlier answers that are valid. */
function walk({ fields }: Questions, answers: Given) {
  const visible: FormField[] = [];
  const failing: FormField[] = [];
  const kept: Answers = Object.create(null);
  const isMet = (condition: FieldCondition) =>
    visible.some(({ id }) => id === condition.field) && holds(condition, kept[condition.field]);
  for (const field of fields) {
    if (field.showIf && !isMet(field.showIf)) continue;
    visible.push(field);
    const value = answerOf(answers, field.id);
    if (!fits(field, value)) failing.push(field);
    else if (!isBlank(value)) kept[field.id] = value as Answer;
  }
  return { visible, failing, kept };
}

export const visibleFields = (form: Questions, answers: Given) => walk(form, answers).visible;

/** The visible questions whose answer is missing or invalid. */
export const missingFields = (form: Questions, answers: Given) => walk(form, answers).failing;

/** The answers to store, without blank and hidden ones; null when a visible question fails. */
export function validateAnswers(form: Questions, answers: Given): Answers | null {
  const { failing, kept } = walk(form, answers);
  return failing.length === 0 ? kept : null;
}

/**
 * Reads and checks the answers of an entry. Field ids come from outside, so `constructor` and
 * `__proto__` are ordinary names: only own members count, and none is set by assignment.
 */
import type { LocaleCode } from '#/i18n/locale';
import { codePointCount } from '#/model/chats/limits';
import type { ModuleAnswers, ModuleField } from '#/net/types';
import { numberText, readNumber } from '#/spaces/core/values/numbers';

/** In code points, for all answers of an entry together. */
export const maxModuleAnswerLength = 1000;

const DAYS_IN_MONTH = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** An empty answer counts as none. */
export function getModuleAnswer(answers: ModuleAnswers | undefined, fieldId: string | undefined) {
  if (!answers || !fieldId || !Object.hasOwn(answers, fieldId)) return undefined;
  const answer = answers[fieldId];
  return typeof answer === 'string' && answer !== '' ? answer : undefined;
}

/** A copy with the text set under the id; undefined removes the id. */
export function withText(texts: Record<string, string>, id: string, text: string | undefined) {
  const copy = new Map(Object.entries(texts));
  if (text === undefined) copy.delete(id);
  else copy.set(id, text);
  return Object.fromEntries(copy);
}

/** "YYYY-MM-DD" in the years 1 to 9999. */
export function isModuleDate(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(value)) return false;
  const [year = 0, month = 0, day = 0] = value.split('-').map(Number);
  const isLeapYear = year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0);
  const lastDay = month === 2 && isLeapYear ? 29 : (DAYS_IN_MONTH[month - 1] ?? 0);
  return year > 0 && day >= 1 && day <= lastDay;
}

function fits({ kind, options }: ModuleField, answer: string): boolean {
  if (kind === 'number') return /^-?\d{1,20}(?:\.\d{1,10})?$/.test(answer);
  if (kind === 'date') return isModuleDate(answer);
  return !answer.includes('\0') && (kind !== 'choice' || !!options?.includes(answer));
}

/** The typed answers as the server stores them, or undefined when they may not be sent. */
export function normalizeModuleAnswers(
  fields: readonly ModuleField[],
  answers: ModuleAnswers,
  lang: LocaleCode,
): ModuleAnswers | undefined {
  if (Object.keys(answers).some((id) => !fields.some((field) => field.id === id))) return undefined;
  const kept: [string, string][] = [];
  let length = 0;
  for (const field of fields) {
    const typed = getModuleAnswer(answers, field.id)?.trim() ?? '';
    if (!typed && !field.required) continue;
    const answer = field.kind === 'number' ? readNumber(typed, lang) : typed;
    if (!answer || !fits(field, answer)) return undefined;
    length += codePointCount(answer);
    kept.push([field.id, answer]);
  }
  return length > 0 && length <= maxModuleAnswerLength ? Object.fromEntries(kept) : undefined;
}

/** A stored answer as a screen shows it. */
export const answerShown = ({ kind }: ModuleField, answer: string, lang: LocaleCode) =>
  kind === 'number' ? numberText(answer, lang) : answer;

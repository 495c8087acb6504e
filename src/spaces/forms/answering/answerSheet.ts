/**
 * What someone has entered into a form so far, and the answers and problems that follow from it.
 * Entries are kept in a Map, because a question may be named `__proto__`.
 */
import type { LocaleCode } from '#/i18n/locale';
import { answerOf, checkAnswers } from '#/spaces/core/forms/answers';
import { readTypedNumber } from '#/spaces/core/forms/fieldDrafts';
import type { Answer, Answers, FormField } from '#/spaces/core/types';
import { hasOptions } from '#/spaces/core/values/kinds';
import { numberText } from '#/spaces/core/values/numbers';

export interface Entry {
  /** For a number, the text as typed. For a question with options, only listed options. */
  value?: Answer;
  /** The text beside "Other" as typed; undefined while "Other" isn't chosen. */
  other?: string;
}

export type Entries = ReadonlyMap<string, Entry>;

function entryFor(field: FormField, answer: Answer | undefined, lang: LocaleCode): Entry {
  const { kind, options = [] } = field;
  if (answer === undefined) return {};
  if (kind === 'number') return { value: numberText(Number(answer), lang) };
  if (!hasOptions(kind)) return { value: answer };
  const given = [answer].flat().map(String);
  const listed = given.filter((text) => options.includes(text));
  const other = given.find((text) => !options.includes(text));
  return { value: kind === 'multi' ? listed : listed[0], other };
}

/** The entries with which a sheet starts: blank, or the answers that were given earlier. */
export const firstEntries = (
  fields: readonly FormField[],
  lang: LocaleCode,
  answers: Answers = {},
): Entries =>
  new Map(fields.map((field) => [field.id, entryFor(field, answerOf(answers, field.id), lang)]));

/**
 * An unreadable number becomes NaN, which no question accepts, so it can't be dropped unnoticed.
 * A blank text is no answer. Only the sheet decides that: the replay must go on accepting it, or
 * devices with older versions would show other responses.
 */
function answerFor(
  { kind }: FormField,
  { value, other }: Entry,
  lang: LocaleCode,
): Answer | undefined {
  if (kind === 'number') return readTypedNumber(String(value ?? ''), lang);
  if (kind === 'phone') return String(value ?? '').trim() || undefined;
  if (kind !== 'multi') {
    const answer = other?.trim() ?? value;
    return typeof answer === 'string' && !answer.trim() ? undefined : answer;
  }
  const picks = new Set([...(Array.isArray(value) ? value : []), other?.trim() ?? '']);
  picks.delete('');
  return picks.size > 0 ? [...picks] : undefined;
}

export function readSheet(fields: FormField[], entries: Entries, lang: LocaleCode) {
  const given = Object.fromEntries(
    fields.map((field) => [field.id, answerFor(field, entries.get(field.id) ?? {}, lang)]),
  );
  return {
    ...checkAnswers({ fields }, given),
    /** Equal for two sheets that hold the same answers, hidden ones included. */
    fingerprint: JSON.stringify(given),
  };
}

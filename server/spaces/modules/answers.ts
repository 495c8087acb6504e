/** Checks the fields of a new module, and cleans answers into the form that dashboards can read. */

import {
  type Body,
  codePoints,
  flag,
  list,
  newId,
  oneOf,
  record,
  text,
  texts,
} from '../../core/input';
import { refuse } from '../../core/refusal';
import type { Answers, Field } from './types';

/**
 * Caps the fields in a request's form, and upgradeOf receives it too, so an upgrade can't grow a
 * module past the same number.
 */
export const MOST_FIELDS = 12;
export const ENTRY_CODE_POINTS = 1000;

/**
 * The limit counts code points after trimming, and a value of nothing but spaces is refused.
 */
export function trimmedText(body: Body, name: string, mostCodePoints: number): string {
  const value = text(body, name).trim();
  return value && codePoints(value) <= mostCodePoints ? value : refuse('invalid_request');
}

function fieldOf(value: unknown): Field {
  const sent = record(value, 'a field');
  const field: Field = {
    id: newId(sent.id),
    label: trimmedText(sent, 'label', 80),
    kind: oneOf(sent, 'kind', ['text', 'number', 'date', 'choice']),
    required: flag(sent, 'required'),
  };
  if (field.kind !== 'choice') return field;
  // Duplicates go before the count, so ['Shop', 'Shop'] leaves one option and is refused as too
  // few to choose from.
  const options = [...new Set(texts(sent, 'options', 10))];
  return options.length >= 2 ? { ...field, options } : refuse('invalid_request');
}

export function fieldsOf(body: Body): Field[] {
  const fields = list(body, 'fields', MOST_FIELDS).map(fieldOf);
  const ids = new Set(fields.map(({ id }) => id));
  // Answers are keyed by field id, so two fields with one id would compete for the same answer.
  return ids.size === fields.length ? fields : refuse('invalid_request');
}

export function isDate(value: string): boolean {
  const time = /^(?!0000)\d{4}-\d\d-\d\d$/.test(value) ? Date.parse(value) : Number.NaN;
  // The finite check must come first, because toISOString throws on an invalid date. The round
  // trip catches days that a parser rolls over: 2023-02-30 read as 2 March no longer starts with
  // the text sent.
  return Number.isFinite(time) && new Date(time).toISOString().startsWith(value);
}

const FITS: Record<Field['kind'], (answer: string, field: Field) => boolean> = {
  text: (answer) => !answer.includes('\0'),
  number: (answer) => /^-?\d{1,20}([.,]\d{1,10})?$/.test(answer),
  date: isDate,
  choice: (answer, { options = [] }) => options.includes(answer),
};

/** Undefined when the answers don't fit the fields. */
export function cleanAnswers(fields: Field[], sent: Body): Answers | undefined {
  // A Map treats ids such as "__proto__" as plain keys, where a lookup on an object could reach
  // its prototype.
  const given = new Map(Object.entries(sent));
  const kept: [string, string][] = [];
  for (const field of fields) {
    const value = given.get(field.id) ?? '';
    // Taking out the known ids leaves the unknown ones behind, and the size check at the end
    // refuses those.
    given.delete(field.id);
    if (typeof value !== 'string') return undefined;
    const answer = value.trim();
    if (answer ? !FITS[field.kind](answer, field) : field.required) return undefined;
    // Numbers stay strings, with a point as the decimal sign: " 12,5 " is kept as "12.5". Empty
    // optional answers are dropped.
    if (answer) kept.push([field.id, field.kind === 'number' ? answer.replace(',', '.') : answer]);
  }
  const length = codePoints(kept.map(([, answer]) => answer).join(''));
  // The limit applies to all the answers together, and an entry without a single answer is refused
  // even when no field is required.
  const fits = given.size === 0 && length > 0 && length <= ENTRY_CODE_POINTS;
  return fits ? Object.fromEntries(kept) : undefined;
}

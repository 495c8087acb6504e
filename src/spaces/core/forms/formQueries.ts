/** Lists of forms and responses, and the results that a form's creator sees and exports. */
import type { UserId } from '#/base/ids';
import { withoutEndSlash } from '#/base/withoutEndSlash';
import { conditionValues } from '#/spaces/core/ops/questionRules';
import type { Form, FormField, FormState } from '#/spaces/core/types';
import { csvCell } from '#/spaces/core/values/csvCell';
import { CONDITION_KINDS } from '#/spaces/core/values/kinds';
import { bySeq, newestFirst, recordsWhere } from '#/spaces/core/values/order';
import { answerOf, answerText } from './answers';

export interface TallyRow {
  option: string;
  count: number;
  /** The row of all answers outside the options; its `option` is empty. */
  other?: true;
}

export interface AnswerStats {
  count: number;
  avg: number;
  min: number;
  max: number;
}

/** A row of the export, for example an answer that came through the public link. */
export interface CsvRow {
  who: string;
  at: number;
  answers: Record<string, unknown>;
}

export const formStatus = (form: Form) => (form.closed ? 'closed' : 'open');

export const listForms = (state: FormState) => [...state.forms.values()].sort(newestFirst);

export const responsesOf = (state: FormState, formId: string) =>
  recordsWhere(state.responses, (response) => response.formId === formId).sort(bySeq);

export const myResponse = (state: FormState, formId: string, userId: UserId) =>
  recordsWhere(state.responses, (one) => one.formId === formId && one.createdBy === userId).at(0);

const answersTo = (state: FormState, formId: string, field: FormField) =>
  responsesOf(state, formId).map(({ answers }) => answerOf(answers, field.id));

/** Null for questions without a fixed set of answers. */
export function tally(state: FormState, formId: string, field: FormField): TallyRow[] | null {
  if (!CONDITION_KINDS.includes(field.kind)) return null;
  const rows = new Map(conditionValues(field).map((option) => [option, { option, count: 0 }]));
  const others: TallyRow = { option: '', count: 0, other: true };
  for (const entry of answersTo(state, formId, field).flatMap((answer) => answer ?? [])) {
    (rows.get(String(entry)) ?? others).count += 1;
  }
  return field.other ? [...rows.values(), others] : [...rows.values()];
}

/** Null for questions that aren't answered with a number. */
export function stats(state: FormState, formId: string, field: FormField): AnswerStats | null {
  if (field.kind !== 'number' && field.kind !== 'rating') return null;
  const numbers = answersTo(state, formId, field).filter((answer) => typeof answer === 'number');
  const count = numbers.length;
  if (count === 0) return { count, avg: 0, min: 0, max: 0 };
  const avg = numbers.reduce((sum, number) => sum + number) / count;
  return { count, avg, min: Math.min(...numbers), max: Math.max(...numbers) };
}

export function formCsv(
  state: FormState,
  formId: string,
  nameOf: (userId: UserId) => string,
  labels: { who: string; when: string },
  extraRows: readonly CsvRow[] = [],
): string {
  const fields = state.forms.get(formId)?.fields;
  if (!fields) return '';
  const memberRows = responsesOf(state, formId).map(
    ({ createdBy, createdAt, answers }): CsvRow => ({
      who: nameOf(createdBy),
      at: createdAt,
      answers,
    }),
  );
  const header = [labels.who, labels.when, ...fields.map(({ label }) => label)];
  const rows = [...memberRows, ...extraRows].map(({ who, at, answers }) => [
    who,
    new Date(at).toISOString(),
    ...fields.map(({ id }) => answerText(answerOf(answers, id))),
  ]);
  return [header, ...rows].map((cells) => `${cells.map(csvCell).join(',')}\r\n`).join('');
}

/** Where people without an account answer a published form. */
export const publicFormLink = (baseUrl: string, token: string) =>
  `${withoutEndSlash(baseUrl)}/#/f/${token}`;

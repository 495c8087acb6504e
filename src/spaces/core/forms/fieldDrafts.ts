/** Questions as the form builder edits them, and their conversion into a form's fields. */
import type { LocaleCode } from '#/i18n/locale';
import { isWhole } from '#/spaces/core/ops/fieldRules';
import { LIMITS } from '#/spaces/core/ops/limits';
import { conditionValueFits, limitsFit } from '#/spaces/core/ops/questionRules';
import type { FieldCondition, FormField } from '#/spaces/core/types';
import { CONDITION_KINDS, type FieldKind, hasOptions } from '#/spaces/core/values/kinds';
import { readNumber } from '#/spaces/core/values/numbers';
import { isLongerThan } from '#/spaces/core/values/texts';

export interface FieldDraft {
  id: string;
  kind: FieldKind;
  label: string;
  required: boolean;
  help: string;
  /** One option a line. */
  options: string;
  other: boolean;
  /** As typed; empty means no limit. */
  min: string;
  max: string;
  integer: boolean;
  cond: FieldCondition | null;
}

export type DraftProblem = 'label' | 'options' | 'range' | 'condition';

/** Questions that use both `min` and `max`. A rating uses only `max`. */
const RANGE_KINDS: readonly FieldKind[] = ['text', 'longtext', 'number', 'multi'];

export const blankDraft = (id: string, kind: FieldKind = 'text'): FieldDraft => ({
  id,
  kind,
  label: '',
  required: false,
  help: '',
  options: '',
  other: false,
  min: '',
  max: '',
  integer: false,
  cond: null,
});

export function nextFieldId(drafts: readonly FieldDraft[]): string {
  const taken = new Set(drafts.map(({ id }) => id));
  let number = drafts.length + 1;
  while (taken.has(`q${number}`)) number++;
  return `q${number}`;
}

/** Each of these copies one part of the draft into the field and returns whether it is valid. */
function takeOptions(field: FormField, draft: FieldDraft): boolean {
  if (!hasOptions(field.kind)) return true;
  const lines = draft.options.split(/[\r\n]/).map((line) => line.trim());
  const options = [...new Set(lines.filter(Boolean))];
  field.options = options;
  if (draft.other) field.other = true;
  const isTooLong = options.some((option) => isLongerThan(option, LIMITS.optionText));
  return isWhole(options.length, 2, LIMITS.formOptions) && !isTooLong;
}

/** Undefined for a blank text, NaN for an unreadable one. */
export const readTypedNumber = (text: string, lang: LocaleCode) =>
  text.trim() ? Number(readNumber(text, lang)) : undefined;

function takeLimits(field: FormField, draft: FieldDraft, lang: LocaleCode): boolean {
  const [min, max] = [readTypedNumber(draft.min, lang), readTypedNumber(draft.max, lang)];
  if (field.kind === 'rating') {
    const isValid = limitsFit(field, undefined, max);
    if (isValid && max !== undefined) field.max = max;
    return isValid;
  }
  if (!RANGE_KINDS.includes(field.kind)) return true;
  if (Number.isFinite(min)) field.min = min;
  if (Number.isFinite(max)) field.max = max;
  if (field.kind === 'number' && draft.integer) field.integer = true;
  return limitsFit(field, min, max);
}

function takeCondition(field: FormField, { cond }: FieldDraft, earlier: FormField[]): boolean {
  if (!cond) return true;
  const tested = earlier.find(({ id }) => id === cond.field);
  if (!tested || !CONDITION_KINDS.includes(tested.kind) || !conditionValueFits(tested, cond.value))
    return false;
  field.showIf = { field: cond.field, op: cond.op, value: cond.value };
  return true;
}

/** One field for each draft, and the first problem of each faulty question by its id. */
export function buildFields(drafts: readonly FieldDraft[], lang: LocaleCode) {
  const fields: FormField[] = [];
  const problems = new Map<string, DraftProblem>();
  for (const draft of drafts) {
    const field: FormField = { id: draft.id, kind: draft.kind, label: draft.label.trim() };
    if (draft.required && draft.kind !== 'section') field.required = true;
    if (draft.help.trim()) field.help = draft.help.trim();
    const checks: [DraftProblem, boolean][] = [
      ['label', field.label !== ''],
      ['options', takeOptions(field, draft)],
      ['range', takeLimits(field, draft, lang)],
      ['condition', takeCondition(field, draft, fields)],
    ];
    const failed = checks.find(([, isValid]) => !isValid);
    if (failed) problems.set(draft.id, failed[0]);
    fields.push(field);
  }
  return { fields, problems };
}

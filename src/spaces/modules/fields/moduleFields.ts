/** The answer fields of a module, and the drafts of them that the install form edits. */
import { newMessageId } from '#/base/ids';
import type { ModuleField } from '#/net/types';
import { isLongerThan } from '#/spaces/core/values/texts';

export const moduleFieldKinds = ['text', 'number', 'date', 'choice'] as const;
export const maxModuleFields = 12;
/** In code points, for names of modules, fields, blocks and formulas. */
export const maxLabelLength = 80;

export type ModuleFieldDraft = Omit<ModuleField, 'options'> & { optionLines: string };

export const newModuleField = (): ModuleFieldDraft => ({
  id: newMessageId(),
  label: '',
  kind: 'text',
  required: true,
  optionLines: '',
});

export const editModuleFields = (fields?: readonly ModuleField[]): ModuleFieldDraft[] =>
  (fields ?? []).map(({ options, ...field }) => ({
    ...field,
    optionLines: options?.join('\n') ?? '',
  }));

export const isValidLabel = (label: string) =>
  label.trim() !== '' && !isLongerThan(label.trim(), maxLabelLength);

function buildField({ optionLines, ...draft }: ModuleFieldDraft): ModuleField | undefined {
  if (!isValidLabel(draft.label)) return undefined;
  const field = { ...draft, label: draft.label.trim() };
  if (field.kind !== 'choice') return field;
  const options = optionLines
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const areValid =
    options.length >= 2 &&
    options.length <= 10 &&
    new Set(options).size === options.length &&
    !options.some((option) => isLongerThan(option, 60));
  return areValid ? { ...field, options } : undefined;
}

/** Undefined when any draft is invalid. */
export function buildModuleFields(drafts: readonly ModuleFieldDraft[]): ModuleField[] | undefined {
  const fields = drafts.map(buildField);
  return fields.every((field) => field !== undefined) ? fields : undefined;
}

export const findField = (fields: readonly ModuleField[], id: string | undefined) =>
  fields.find((field) => field.id === id);

export const fieldsOfKind = (fields: readonly ModuleField[], kind: ModuleField['kind']) =>
  fields.filter((field) => field.kind === kind);

/** A field that no longer exists is named by its id. */
export const fieldLabel = (fields: readonly ModuleField[], id: string) =>
  findField(fields, id)?.label ?? id;

/** The fields as the options of a picker. */
export const fieldOptions = (fields: readonly ModuleField[]) =>
  fields.map(({ id, label }) => ({ value: id, label }));

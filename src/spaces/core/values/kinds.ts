/** The fixed vocabularies of spaces, in the order in which screens offer them. */

export const NOTE_ENTITIES = ['note', 'item', 'task'] as const;
/**
 * These lists also feed the union types below, so a word added here widens its type as well.
 */
export const LEDGER_ENTITIES = ['account', 'category', 'txn'] as const;
export const DRAW_ENTITIES = ['draw', 'entrant', 'mix'] as const;
export const FORM_ENTITIES = ['form', 'response'] as const;

export const FIELD_KINDS = [
  'text',
  'longtext',
  'number',
  'choice',
  'multi',
  'date',
  'email',
  'phone',
  'url',
  'yesno',
  'dropdown',
  'rating',
  'time',
  'section',
] as const;
export const NOTE_FIELDS = ['title', 'body', 'labels', 'color', 'pinned', 'archived'] as const;
export const ACCOUNT_KINDS = [
  'cash',
  'bank',
  'ewallet',
  'receivable',
  'payable',
  'asset',
  'other',
] as const;
/**
 * 'asset' and 'other' are account kinds too, so such a word alone doesn't tell an account from a
 * category.
 */
export const CATEGORY_KINDS = ['income', 'expense', 'capital', 'asset', 'other'] as const;

/**
 * Built from the four lists, so the type and the lists can't drift apart.
 */
export type EntityKind =
  | (typeof NOTE_ENTITIES)[number]
  | (typeof LEDGER_ENTITIES)[number]
  | (typeof DRAW_ENTITIES)[number]
  | (typeof FORM_ENTITIES)[number];
export type FieldKind = (typeof FIELD_KINDS)[number];
export type NoteField = (typeof NOTE_FIELDS)[number];
export type AccountKind = (typeof ACCOUNT_KINDS)[number];
export type CategoryKind = (typeof CATEGORY_KINDS)[number];

/** Questions that carry options. */
export const CHOICE_KINDS: readonly FieldKind[] = ['choice', 'multi', 'dropdown'];
/** Questions whose answer can show or hide a later question. */
export const CONDITION_KINDS: readonly FieldKind[] = [...CHOICE_KINDS, 'yesno', 'rating'];

/**
 * False for 'yesno' and 'rating': they can steer a condition but carry no options of their own.
 */
export const hasOptions = (kind: FieldKind) => CHOICE_KINDS.includes(kind);

/**
 * The last line is a catch-all: whatever isn't 'notes', 'ledger' or 'form' gets the entities of a
 * draw. A further space type therefore needs its own case before it.
 */
export function entitiesOf(spaceType: string): readonly EntityKind[] {
  if (spaceType === 'notes') return NOTE_ENTITIES;
  if (spaceType === 'ledger') return LEDGER_ENTITIES;
  return spaceType === 'form' ? FORM_ENTITIES : DRAW_ENTITIES;
}

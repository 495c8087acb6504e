/**
 * The fields of each entity kind with their rules. They run when an operation is built and again
 * on replay, so that nothing malformed from another client reaches the state.
 */
import { isRecord } from '#/base/json';
import type {
  ChecklistItem,
  Draw,
  Entrant,
  Form,
  FormResponse,
  JsonObject,
  LedgerAccount,
  LedgerCategory,
  Mix,
  Note,
  Task,
  Transaction,
} from '#/spaces/core/types';
import { isHhmm, isYmd } from '#/spaces/core/values/dates';
import { ACCOUNT_KINDS, CATEGORY_KINDS, type EntityKind } from '#/spaces/core/values/kinds';
import { isCurrency, MAX_MINOR } from '#/spaces/core/values/money';
import {
  accepting,
  drawList,
  entrantNames,
  Invalid,
  isNumber,
  isWhole,
  labels,
  multilineText,
  nonEmptyText,
  nullOr,
  oneOf,
  type Rule,
  shares,
  text,
} from './fieldRules';
import { LIMITS } from './limits';
import { type FieldErrors, isEntityId } from './opFormat';
import { answers, questions } from './questionRules';

/** The fields of `R` that an operation may set. Null removes one of the `Removable` ones. */
type Settable<R, Plain extends keyof R, Removable extends keyof R = never> = Partial<
  Pick<R, Plain>
> & {
  /**
   * Null is added only for these names. It must match the `nullOr` rules in `SPECS`: with a null
   * here but no `nullOr` there, the code would compile and the value would be refused when it
   * runs.
   */
  [Name in Removable]?: R[Name] | null;
};

/** What a put of each kind may carry. */
export interface EntityFields {
  note: Settable<Note, 'title' | 'body' | 'labels' | 'pinned' | 'archived', 'color'>;
  item: Settable<ChecklistItem, 'noteId' | 'text' | 'labels' | 'done' | 'pos'>;
  task: Settable<Task, 'title' | 'labels' | 'done', 'due' | 'dueTime' | 'noteId' | 'assignee'>;
  account: Settable<LedgerAccount, 'name' | 'kind' | 'currency' | 'openingBalance' | 'archived'>;
  category: Settable<LedgerCategory, 'name' | 'kind'>;
  txn: Settable<
    Transaction,
    'date' | 'description' | 'amount' | 'currency' | 'direction' | 'accountId',
    | 'categoryId'
    | 'note'
    | 'attachmentMediaId'
    | 'transferGroupId'
    | 'counterparty'
    | 'paidBy'
    | 'splitWith'
    | 'settlesDebtId'
    | 'payTo'
  >;
  draw: Settable<
    Draw,
    'title' | 'winners' | 'excludes' | 'listHash' | 'commit' | 'seed' | 'mix' | 'solo'
  >;
  entrant: Settable<Entrant, 'drawId' | 'names' | 'source'>;
  mix: Settable<Mix, 'drawId' | 'value'>;
  form: Settable<Form, 'title' | 'fields' | 'closed', 'description'>;
  response: Settable<FormResponse, 'formId' | 'answers'>;
}

const bool = accepting((value) => typeof value === 'boolean', 'not_boolean');
const id = accepting(isEntityId, 'bad_id');
const date = accepting(isYmd, 'bad_date');
const currency = accepting(isCurrency, 'bad_currency');
/**
 * Exactly 64 lowercase hex digits; capitals are refused, so one hash has just one spelling.
 */
const hash = accepting(
  (value) => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value),
  'bad_hash',
);
/**
 * The caller names the error, because one check serves both money ("bad_amount") and the number of
 * winners ("bad_number").
 */
const whole = (min: number, max: number, code: string) =>
  accepting((value) => isWhole(value, min, max), code);
/**
 * For titles that must say something: "   " is refused as empty. A note's title uses plain `text`
 * instead and may be blank.
 */
const title = nonEmptyText(LIMITS.title);
const name = nonEmptyText(LIMITS.name);
const optionalUser = nullOr(nonEmptyText(LIMITS.userId));

/**
 * `fields` is a list of pairs and not an object, so that going through it gives one fixed order.
 */
export interface EntitySpec {
  /** In the order in which an operation writes them. */
  fields: readonly (readonly [name: string, rule: Rule])[];
  required: readonly string[];
}

/** A field without a rule would be dropped, so a missing one doesn't compile. */
const entity = <Kind extends EntityKind>(
  required: string[],
  rules: Record<keyof EntityFields[Kind], Rule>,
): EntitySpec => ({
  fields: Object.entries(rules),
  required,
});

/**
 * The order of the keys is the order in an encoded operation, so moving a rule changes the encoded
 * text. The list before the rules names what a new entity needs; for a note it is empty, which
 * lets any update create one. A transaction's amount starts at 1 because `direction` tells whether
 * money comes or goes, while an opening balance may be negative.
 */
export const SPECS: Readonly<Record<EntityKind, EntitySpec>> = {
  note: entity<'note'>([], {
    title: text(LIMITS.title),
    body: multilineText(LIMITS.body),
    labels,
    pinned: bool,
    color: nullOr(text(LIMITS.color)),
    archived: bool,
  }),
  item: entity<'item'>(['noteId'], {
    noteId: id,
    text: text(LIMITS.itemText),
    labels,
    done: bool,
    pos: accepting(isNumber, 'not_number'),
  }),
  task: entity<'task'>(['title'], {
    title,
    labels,
    done: bool,
    due: nullOr(date),
    dueTime: nullOr(accepting(isHhmm, 'bad_time')),
    noteId: nullOr(id),
    assignee: optionalUser,
  }),
  account: entity<'account'>(['name', 'kind', 'currency'], {
    name,
    kind: oneOf(ACCOUNT_KINDS),
    currency,
    openingBalance: whole(-MAX_MINOR, MAX_MINOR, 'bad_amount'),
    archived: bool,
  }),
  category: entity<'category'>(['name', 'kind'], { name, kind: oneOf(CATEGORY_KINDS) }),
  txn: entity<'txn'>(['date', 'description', 'amount', 'currency', 'direction', 'accountId'], {
    date,
    description: nonEmptyText(LIMITS.description),
    amount: whole(1, MAX_MINOR, 'bad_amount'),
    currency,
    direction: oneOf(['in', 'out']),
    accountId: id,
    categoryId: nullOr(id),
    note: nullOr(multilineText(LIMITS.note)),
    attachmentMediaId: nullOr(nonEmptyText(LIMITS.mediaId)),
    transferGroupId: nullOr(id),
    counterparty: nullOr(nonEmptyText(LIMITS.counterparty)),
    paidBy: optionalUser,
    splitWith: nullOr(shares),
    settlesDebtId: nullOr(id),
    payTo: optionalUser,
  }),
  draw: entity<'draw'>(['title', 'winners'], {
    title,
    winners: whole(1, LIMITS.winners, 'bad_number'),
    excludes: drawList,
    listHash: hash,
    commit: hash,
    seed: hash,
    mix: hash,
    solo: bool,
  }),
  entrant: entity<'entrant'>(['drawId', 'names'], {
    drawId: id,
    names: entrantNames,
    source: oneOf(['typed', 'members', 'csv']),
  }),
  mix: entity<'mix'>(['drawId', 'value'], { drawId: id, value: hash }),
  form: entity<'form'>(['title', 'fields'], {
    title,
    description: nullOr(multilineText(LIMITS.formDescription)),
    fields: questions,
    closed: bool,
  }),
  response: entity<'response'>(['formId', 'answers'], { formId: id, answers }),
};

/** Splits the input into cleaned valid fields and error codes. Unknown keys are dropped. */
export function sanitizeFields(kind: EntityKind, input: unknown) {
  const fields: JsonObject = {};
  const errors: FieldErrors = {};
  // Lists are refused here as well, with the empty key standing for the whole input.
  if (!isRecord(input)) return { fields, errors: { '': 'not_object' } as FieldErrors };
  // Goes through the rules and not through the input. This fixes the order of the result and
  // leaves out keys that have no rule.
  for (const [field, rule] of SPECS[kind].fields) {
    // Undefined means "not set" and is no error. Null goes on to the rule, which accepts it only
    // for fields that can be removed.
    if (input[field] === undefined) continue;
    const value = rule(input[field]);
    // A bad field doesn't take the others with it: for a task, `{ title: 'a', due: 'x' }` gives
    // the field `title` and the error `due: 'bad_date'`.
    if (value instanceof Invalid) errors[field] = value.code;
    else fields[field] = value;
  }
  return { fields, errors };
}

/**
 * Looks for the key and not at its value. It is meant for cleaned fields, since a raw object with
 * a key set to undefined would pass.
 */
export const hasRequiredFields = (kind: EntityKind, fields: object) =>
  SPECS[kind].required.every((field) => field in fields);

/** The errors that a put of these fields would have; `requireAll` is for a new entity. */
export function checkFields(kind: EntityKind, input: unknown, requireAll = false): FieldErrors {
  const { fields, errors } = sanitizeFields(kind, input);
  for (const field of requireAll ? SPECS[kind].required : []) {
    // An invalid field is missing from `fields` too, and `??=` keeps its more exact code: a blank
    // title stays "empty" and doesn't become "required".
    if (!(field in fields)) errors[field] ??= 'required';
  }
  return errors;
}

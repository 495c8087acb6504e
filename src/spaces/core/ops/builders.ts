/**
 * Builds the operation for each change that a user can make, or throws `SpaceOpError`. A builder
 * sends nothing. An update carries exactly the fields it is given, so callers pass what changed.
 */
import type { Answers, EntrantSource, JsonObject } from '#/spaces/core/types';
import type { EntityKind } from '#/spaces/core/values/kinds';
import { checkFields, type EntityFields, sanitizeFields } from './entityFields';
import { Invalid, text } from './fieldRules';
import { LIMITS } from './limits';
import {
  type FieldErrors,
  isEntityId,
  isTooLarge,
  newEntityId,
  OP_VERSION,
  type SpaceOp,
  SpaceOpError,
} from './opFormat';

export interface BuiltOp {
  op: SpaceOp;
  /** The entity's id, which callers may use before the server confirms the operation. */
  id: string;
}

function throwIfAny(errors: FieldErrors): void {
  if (Object.keys(errors).length > 0) throw new SpaceOpError(errors);
}

const idErrors = (id: string): FieldErrors => (isEntityId(id) ? {} : { id: 'bad_id' });

/**
 * The operation carries the cleaned fields, while the errors are collected from the fields as
 * given. Nothing is returned unless both the fields and the id pass.
 */
export function putEntity<K extends EntityKind>(
  kind: K,
  id: string,
  fields: EntityFields[K],
  requireAll = false,
): BuiltOp {
  const op: SpaceOp = {
    v: OP_VERSION,
    t: 'put',
    e: kind,
    id,
    f: sanitizeFields(kind, fields).fields,
  };
  const errors = { ...checkFields(kind, fields, requireAll), ...idErrors(id) };
  // Measured on the cleaned operation, from which invalid fields are already gone. The empty key
  // stands for the operation as a whole.
  if (isTooLarge(op)) errors[''] = 'too_large';
  throwIfAny(errors);
  return { op, id };
}

/**
 * The caller's fields are spread last and win over the defaults: `createTask({ title: 'x' })` gets
 * `done: false`, but a given `done: true` stays. All required fields must be there, and a caller
 * may pass its own id.
 */
const creator =
  <K extends EntityKind>(kind: K, defaults?: EntityFields[K]) =>
  (fields: EntityFields[K], id = newEntityId()) =>
    putEntity(kind, id, { ...defaults, ...fields }, true);

/**
 * Required fields may be missing, so an update can carry a single field. One that is given must
 * still pass its rule: a task's title can be left out but not blanked.
 */
const updater =
  <K extends EntityKind>(kind: K) =>
  (id: string, fields: EntityFields[K]) =>
    putEntity(kind, id, fields);

/** The first update of a new id creates the note. */
export const updateNote = updater('note');

/**
 * The default position is the current time, so a new item sorts after those that took the default
 * earlier. Without `labels` the key is left out of the operation.
 */
export const addChecklistItem = (
  noteId: string,
  itemText: string,
  pos = Date.now(),
  id = newEntityId(),
  labels?: string[],
) => putEntity('item', id, { noteId, text: itemText, pos, done: false, labels }, true);
export const updateChecklistItem = updater('item');

export const createTask = creator('task', { done: false });
export const updateTask = updater('task');
export const setTaskDone = (id: string, done: boolean) => updateTask(id, { done });

export const createAccount = creator('account', { openingBalance: 0 });
export const updateAccount = updater('account');
export const createCategory = creator('category');
export const updateCategory = updater('category');
export const createTransaction = creator('txn');
export const editTransaction = updater('txn');

export const createDraw = creator('draw');
export const updateDraw = updater('draw');
export const addEntrants = (
  drawId: string,
  names: string[],
  source: EntrantSource = 'typed',
  id = newEntityId(),
) => putEntity('entrant', id, { drawId, names, source }, true);
export const addMix = (drawId: string, value: string, id = newEntityId()) =>
  putEntity('mix', id, { drawId, value }, true);

export const createForm = creator('form');
export const updateForm = updater('form');
export const submitResponse = (formId: string, answers: Answers, id = newEntityId()) =>
  putEntity('response', id, { formId, answers }, true);
export const updateResponse = (id: string, answers: Answers) =>
  putEntity('response', id, { answers });

/**
 * A reason that fails its rule is reported together with a bad id; the second check covers a bad
 * id with a valid reason.
 */
export function voidTransaction(id: string, reason = ''): BuiltOp {
  const cleaned = text(LIMITS.reason)(reason);
  if (cleaned instanceof Invalid) throw new SpaceOpError({ ...idErrors(id), reason: cleaned.code });
  throwIfAny(idErrors(id));
  // A blank reason is cleaned to an empty string, and spreading that adds no key, so the operation
  // has no `reason` at all.
  return { op: { v: OP_VERSION, t: 'void', id, ...(cleaned && { reason: cleaned }) }, id };
}

/**
 * Transactions can't be deleted, only voided. The id is checked first, so a bad id is what gets
 * reported for them too.
 */
export function deleteEntity(kind: EntityKind, id: string): BuiltOp {
  throwIfAny(idErrors(id));
  if (kind === 'txn') throw new SpaceOpError({ e: 'use_void' });
  return { op: { v: OP_VERSION, t: 'del', e: kind, id }, id };
}

export interface TransferRequest {
  date: string;
  description: string;
  from: { accountId: string; currency: string };
  to: { accountId: string; currency: string };
  amount: number;
  /** What arrives; needed only when the currencies differ. */
  amountTo?: number;
  note?: string;
}

/** A transfer is two transactions with one group id: the outgoing one, then the incoming one. */
export function transferOps(
  { date, description, from, to, amount, amountTo, note }: TransferRequest,
  ids: { group?: string; out?: string; in?: string } = {},
): { group: string; ops: [BuiltOp, BuiltOp] } {
  const group = ids.group ?? newEntityId();
  // In one currency `amountTo` is ignored and what leaves also arrives. From USD to IDR, 500 may
  // leave and 80,000 arrive, so the caller has to give both numbers.
  const arriving = from.currency === to.currency ? amount : amountTo;
  if (arriving === undefined) throw new SpaceOpError({ amountTo: 'required' });
  // An empty note becomes undefined, which the field rules skip, so neither transaction carries
  // the key.
  const common = { date, description, transferGroupId: group, note: note || undefined };
  // `from` and `to` each bring an account id and a currency. Both transactions are built before
  // anything is returned, so if one is refused the caller gets neither.
  return {
    group,
    ops: [
      createTransaction({ ...common, ...from, amount, direction: 'out' }, ids.out),
      createTransaction({ ...common, ...to, amount: arriving, direction: 'in' }, ids.in),
    ],
  };
}

/**
 * `upto` must be a whole number and may be 0; 2.5 or a negative number throws.
 */
export function snapshotOp(state: JsonObject, upto: number): SpaceOp {
  if (!Number.isInteger(upto) || upto < 0) throw new SpaceOpError({ upto: 'bad_seq' });
  return { v: OP_VERSION, t: 'snapshot', upto, state };
}

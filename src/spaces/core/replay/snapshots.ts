/**
 * A snapshot is a whole state written into one operation, so that a replay can start there.
 * Its records are checked again like any operation's fields, because another member wrote them.
 */
import { isRecord } from '#/base/json';
import type { SpaceType } from '#/model/records';
import { hasRequiredFields, sanitizeFields } from '#/spaces/core/ops/entityFields';
import { isUserId } from '#/spaces/core/ops/fieldRules';
import { HISTORY_LENGTH } from '#/spaces/core/ops/limits';
import { emptyState, type JsonObject, type SpaceState, type StateOf } from '#/spaces/core/types';
import { type EntityKind, NOTE_FIELDS } from '#/spaces/core/values/kinds';

/**
 * Turns the collections of a state into plain JSON and builds a state from such JSON again.
 * fromSnapshot walks the collections of an empty state and fills them in place, passing each
 * stored record through rebuildRecord, which checks the operation fields and then reads the fields
 * that the replay sets. Children without a parent are dropped last, when the collections are
 * complete. The type and sequence number are not part of the content, so the caller supplies both.
 */
const KIND_BY_COLLECTION: Record<string, EntityKind> = {
  notes: 'note',
  items: 'item',
  tasks: 'task',
  accounts: 'account',
  categories: 'category',
  txns: 'txn',
  draws: 'draw',
  entrants: 'entrant',
  mixes: 'mix',
  forms: 'form',
  responses: 'response',
};

/**
 * These equal the values that the put rules give a new record, and fill in for fields missing
 * after the checks. Change them together with those rules, or a rebuilt record may differ from a
 * replayed one.
 */
const DEFAULTS: Partial<Record<EntityKind, JsonObject>> = {
  note: { title: '', body: '', labels: [], pinned: false, archived: false },
  item: { text: '', done: false, pos: 0 },
  task: { done: false },
  account: { archived: false, openingBalance: 0 },
};

/** Gives the value to keep of a stored field, or undefined to leave the field out. */
type Reader = (stored: unknown) => unknown;

const number: Reader = (stored) => (Number.isFinite(stored) ? stored : 0);
/**
 * Leaves a missing number out instead of making it 0 as the reader above does. The ledger takes
 * any voidedAt as a sign of a voided transaction, so a 0 would void it.
 */
const optionalNumber: Reader = (stored) => (typeof stored === 'number' ? stored : undefined);
const optionalText: Reader = (stored) => (typeof stored === 'string' ? stored : undefined);
const author: Reader = (stored) => optionalText(stored) ?? '';

/**
 * Keeps known note fields with a valid user id. If none remain the field is left out, as an empty
 * object would differ from a note without editedBy.
 */
const editedBy: Reader = (stored) => {
  if (!isRecord(stored)) return undefined;
  const names = NOTE_FIELDS.filter((name) => isUserId(stored[name]));
  return names.length > 0
    ? Object.fromEntries(names.map((name) => [name, stored[name]]))
    : undefined;
};
/**
 * Cuts to the same length as the ledger replay, keeping the newest changes.
 */
const history: Reader = (stored) =>
  Array.isArray(stored) ? stored.filter(isRecord).slice(-HISTORY_LENGTH) : [];
const keptOut: Reader = (stored) =>
  Array.isArray(stored) ? stored.filter((name) => typeof name === 'string') : undefined;

const times = { createdAt: number, updatedAt: number };
const authored = { ...times, createdBy: author };

/** The fields that the replay sets, as opposed to those that operations carry. */
const REPLAY_FIELDS: Record<EntityKind, Record<string, Reader>> = {
  note: { ...authored, editedBy },
  item: times,
  task: { ...authored, doneAt: optionalNumber, doneBy: optionalText },
  account: authored,
  category: authored,
  txn: {
    ...authored,
    history,
    voidedBy: optionalText,
    voidedAt: optionalNumber,
    voidReason: optionalText,
  },
  draw: { ...authored, lockedAt: optionalNumber, drawnAt: optionalNumber, keptOut },
  entrant: { ...authored, seq: number },
  mix: { createdAt: number, createdBy: author, seq: number },
  form: authored,
  response: { ...authored, seq: number },
};

/** The record collections of a state and its tombstones, by name. */
export const tablesOf = (state: SpaceState) =>
  Object.entries(state).filter(
    (entry): entry is [string, Map<string, unknown>] => entry[1] instanceof Map,
  );

/**
 * Whatever is not a Map is left out, such as seq. Integer-like ids move to the front of the
 * object, so the order of a Map is not kept.
 */
export const snapshotOf = (state: SpaceState): JsonObject =>
  Object.fromEntries(tablesOf(state).map(([name, table]) => [name, Object.fromEntries(table)]));

function rebuildRecord(kind: EntityKind, id: string, stored: JsonObject): JsonObject | undefined {
  const { fields } = sanitizeFields(kind, stored);
  if (!hasRequiredFields(kind, fields)) return undefined;
  // The id comes last, so the key in the collection wins over an id among the fields.
  const record: JsonObject = { ...DEFAULTS[kind], ...fields, id };
  for (const [name, read] of Object.entries(REPLAY_FIELDS[kind])) {
    const value = read(stored[name]);
    if (value !== undefined) record[name] = value;
  }
  return record;
}

/** Returns false when the stored collection is malformed. */
function fillCollection(records: Map<string, unknown>, kind: EntityKind, stored: unknown): boolean {
  if (!isRecord(stored)) return false;
  for (const [id, value] of Object.entries(stored)) {
    // A value that is no object makes the whole snapshot malformed, whereas an object that lacks
    // required fields just loses its place.
    if (!isRecord(value)) return false;
    const record = rebuildRecord(kind, id, value);
    if (record) records.set(id, record);
  }
  return true;
}

function fillTombstones(tombstones: Map<string, unknown>, stored: unknown): void {
  // Tombstones never make a snapshot fail: a malformed collection counts as empty, and an entry
  // without a number is skipped.
  for (const [id, seq] of isRecord(stored) ? Object.entries(stored) : []) {
    if (typeof seq === 'number') tombstones.set(id, seq);
  }
}

function withoutOrphans(state: SpaceState): SpaceState {
  const only = <R>(records: ReadonlyMap<string, R>, hasParent: (record: R) => boolean) =>
    new Map([...records].filter(([, record]) => hasParent(record)));
  // A response can lose its form when that form fails its own checks, so the parents are looked up
  // in the rebuilt collection and not in the stored content.
  if (state.type === 'form') {
    return { ...state, responses: only(state.responses, ({ formId }) => state.forms.has(formId)) };
  }
  if (state.type !== 'draw') return state;
  const hasDraw = ({ drawId }: { drawId: string }) => state.draws.has(drawId);
  return { ...state, entrants: only(state.entrants, hasDraw), mixes: only(state.mixes, hasDraw) };
}

/** Null when the content is malformed. A single record that fails its checks is only dropped. */
export function fromSnapshot<T extends SpaceType>(
  type: T,
  content: JsonObject,
  upto: number,
): StateOf<T> | null {
  const state: SpaceState = emptyState<SpaceType>(type);
  for (const [name, table] of tablesOf(state)) {
    const kind = KIND_BY_COLLECTION[name];
    if (!kind) fillTombstones(table, content[name]);
    else if (!fillCollection(table, kind, content[name] ?? {})) return null;
  }
  return { ...withoutOrphans(state), seq: upto } as StateOf<T>;
}

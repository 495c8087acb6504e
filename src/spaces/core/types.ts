/**
 * The records of a space and the state that replaying its log gives. Records are replaced, never
 * changed in place. Collections are Maps, because other members choose the ids.
 */
import type { UserId } from '#/base/ids';
import type { SpaceType } from '#/model/records';
import type { AccountKind, CategoryKind, FieldKind, NoteField } from './values/kinds';

export type JsonObject = Record<string, unknown>;

/** One message of a space's log. `op` is null when the body is not a JSON object. */
export interface SpaceLogEntry {
  id: string;
  seq: number;
  by: string;
  at: number;
  op: object | null;
}

interface Authored {
  id: string;
  createdAt: number;
  createdBy: string;
  updatedAt: number;
}

export interface Note extends Authored {
  title: string;
  body: string;
  labels: string[];
  pinned: boolean;
  archived: boolean;
  color?: string;
  /** Who last wrote each field. */
  editedBy?: Partial<Record<NoteField, string>>;
}

export interface ChecklistItem extends Omit<Authored, 'createdBy'> {
  noteId: string;
  text: string;
  labels?: string[];
  done: boolean;
  pos: number;
}

export interface Task extends Authored {
  title: string;
  labels?: string[];
  done: boolean;
  due?: string;
  dueTime?: string;
  noteId?: string;
  assignee?: string;
  doneAt?: number;
  doneBy?: string;
}

export interface LedgerAccount extends Authored {
  name: string;
  kind: AccountKind;
  currency: string;
  openingBalance: number;
  archived: boolean;
}

export interface LedgerCategory extends Authored {
  name: string;
  kind: CategoryKind;
}

export type Direction = 'in' | 'out';

/** What one person owes the payer of a shared expense. */
export interface Share {
  userId: UserId;
  share: number;
}

export interface TransactionChange {
  seq: number;
  by: string;
  at: number;
  kind: 'create' | 'edit' | 'void';
  /** The earlier value of each edited field; null where it was absent. */
  before?: JsonObject;
  reason?: string;
}

export interface Transaction extends Authored {
  date: string;
  description: string;
  /** Minor units, at least 1; `direction` gives the sign. */
  amount: number;
  currency: string;
  direction: Direction;
  accountId: string;
  categoryId?: string;
  note?: string;
  attachmentMediaId?: string;
  transferGroupId?: string;
  counterparty?: string;
  paidBy?: string;
  splitWith?: Share[];
  settlesDebtId?: string;
  payTo?: string;
  /** Oldest first. */
  history: TransactionChange[];
  voidedBy?: string;
  voidedAt?: number;
  voidReason?: string;
}

export interface Draw extends Authored {
  title: string;
  winners: number;
  /** Draws whose winners may not win this one. */
  excludes?: string[];
  commit?: string;
  listHash?: string;
  lockedAt?: number;
  solo?: boolean;
  seed?: string;
  mix?: string;
  drawnAt?: number;
  /** The excluded names, frozen when an excluded draw was deleted after the lock. */
  keptOut?: string[];
}

export type EntrantSource = 'typed' | 'members' | 'csv';

export interface Entrant extends Authored {
  drawId: string;
  names: string[];
  source?: EntrantSource;
  seq: number;
}

export interface Mix extends Omit<Authored, 'updatedAt'> {
  drawId: string;
  value: string;
  seq: number;
}

export interface FieldCondition {
  field: string;
  op: 'eq' | 'ne';
  value: string;
}

export interface FormField {
  id: string;
  kind: FieldKind;
  label: string;
  required?: boolean;
  help?: string;
  options?: string[];
  other?: boolean;
  min?: number;
  max?: number;
  integer?: boolean;
  showIf?: FieldCondition;
}

export interface Form extends Authored {
  title: string;
  description?: string;
  fields: FormField[];
  closed?: boolean;
}

export type Answer = string | number | string[];
/** By question id. Read it with `answerOf`: a question may be named `constructor`. */
export type Answers = Record<string, Answer>;

export interface FormResponse extends Authored {
  formId: string;
  answers: Answers;
  seq: number;
}

export interface StateBase {
  /** The last entry that the replay took, applied or not. */
  seq: number;
  /** Deleted ids with the sequence number of their deletion. */
  tombstones: ReadonlyMap<string, number>;
  /** How many entries the replay refused. */
  ignored: number;
}

export interface NotesState extends StateBase {
  type: 'notes';
  notes: ReadonlyMap<string, Note>;
  items: ReadonlyMap<string, ChecklistItem>;
  tasks: ReadonlyMap<string, Task>;
}

export interface LedgerState extends StateBase {
  type: 'ledger';
  accounts: ReadonlyMap<string, LedgerAccount>;
  categories: ReadonlyMap<string, LedgerCategory>;
  txns: ReadonlyMap<string, Transaction>;
}

export interface DrawState extends StateBase {
  type: 'draw';
  draws: ReadonlyMap<string, Draw>;
  entrants: ReadonlyMap<string, Entrant>;
  mixes: ReadonlyMap<string, Mix>;
}

export interface FormState extends StateBase {
  type: 'form';
  forms: ReadonlyMap<string, Form>;
  responses: ReadonlyMap<string, FormResponse>;
}

export type SpaceState = NotesState | LedgerState | DrawState | FormState;
export type StateOf<T extends SpaceType> = Extract<SpaceState, { type: T }>;

function emptyCollections(type: SpaceType) {
  if (type === 'notes') return { notes: new Map(), items: new Map(), tasks: new Map() };
  if (type === 'draw') return { draws: new Map(), entrants: new Map(), mixes: new Map() };
  if (type === 'form') return { forms: new Map(), responses: new Map() };
  return { accounts: new Map(), categories: new Map(), txns: new Map() };
}

export function emptyState<T extends SpaceType>(type: T): StateOf<T> {
  const base: StateBase = { seq: 0, tombstones: new Map(), ignored: 0 };
  const state = { type, ...base, ...emptyCollections(type) } as SpaceState;
  return state as StateOf<T>;
}

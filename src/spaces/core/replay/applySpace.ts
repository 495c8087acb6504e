/**
 * Replays a space's log into its state. The result depends only on the entries, so that every
 * member reaches the same state; an entry that breaks a rule is counted and skipped, never thrown.
 */
import { isRecord } from '#/base/json';
import type { SpaceType } from '#/model/records';
import { sanitizeFields } from '#/spaces/core/ops/entityFields';
import { isCurrentOp, isSnapshotOp } from '#/spaces/core/ops/opFormat';
import {
  emptyState,
  type JsonObject,
  type SpaceLogEntry,
  type SpaceState,
  type StateOf,
} from '#/spaces/core/types';
import { type EntityKind, entitiesOf } from '#/spaces/core/values/kinds';
import { drawRules } from './drawReplay';
import { formRules } from './formReplay';
import { applyVoid, ledgerRules } from './ledgerReplay';
import { notesRules } from './notesReplay';
import type { EntityRules, Working } from './replayRules';
import { fromSnapshot, tablesOf } from './snapshots';

type Rules = Partial<Record<EntityKind, EntityRules<SpaceState, object>>>;

/** A space type of a newer app has no rules here, and all its entries are ignored. */
const RULES = new Map<string, Rules>([
  ['notes', notesRules],
  ['ledger', ledgerRules],
  ['draw', drawRules],
  ['form', formRules],
]);

function applyOne(state: Working<SpaceState>, { op, seq, by, at }: SpaceLogEntry): boolean {
  if (!isCurrentOp(op)) return false;
  if (op.t === 'snapshot') return true;
  if (typeof op.id !== 'string') return false;
  const change = { id: op.id, seq, by, at };
  if (op.t === 'void') return state.type === 'ledger' && applyVoid(state, op.reason, change);

  const kind = entitiesOf(state.type).find((known) => known === op.e);
  const rules = kind && RULES.get(state.type)?.[kind];
  if (!rules || state.tombstones.has(op.id)) return false;
  if (op.t === 'put') {
    return isRecord(op.f) && rules.put(state, sanitizeFields(kind, op.f).fields, change);
  }
  if (op.t !== 'del' || !rules.remove?.(state, change)) return false;
  state.tombstones.set(op.id, seq);
  return true;
}

/** Copies the collections, but not their records. */
function copyOf(state: SpaceState): SpaceState {
  const tables = tablesOf(state).map(([name, table]) => [name, new Map(table)]);
  return { ...state, ...Object.fromEntries(tables) };
}

/** The snapshot that reaches furthest beyond `afterSeq`; of equal ones, the last. */
function bestSnapshot(entries: SpaceLogEntry[], afterSeq: number) {
  let best: { upto: number; content: JsonObject } | undefined;
  for (const { op, seq } of entries) {
    if (!isSnapshotOp(op) || typeof op.upto !== 'number' || !isRecord(op.state)) continue;
    const isUsable = op.upto > afterSeq && op.upto < seq;
    if (isUsable && op.upto >= (best?.upto ?? 0)) best = { upto: op.upto, content: op.state };
  }
  return best;
}

function startingPoint(state: SpaceState, entries: SpaceLogEntry[]): SpaceState {
  const snapshot = bestSnapshot(entries, state.seq);
  if (!snapshot) return copyOf(state);
  const rebuilt = fromSnapshot(state.type, snapshot.content, snapshot.upto);
  return rebuilt ?? { ...copyOf(state), ignored: state.ignored + 1 };
}

/** The state after the entries, which may come in any order. The given state stays as it is. */
export function applySpace<S extends SpaceState>(
  state: S,
  entries: readonly SpaceLogEntry[],
  onIgnored?: (entry: SpaceLogEntry) => void,
): S {
  const ordered = entries.filter(({ seq }) => Number.isFinite(seq)).sort((a, b) => a.seq - b.seq);
  const working = startingPoint(state, ordered);
  for (const entry of ordered) {
    if (entry.seq <= working.seq) continue;
    working.seq = entry.seq;
    if (applyOne(working as Working<SpaceState>, entry)) continue;
    working.ignored += 1;
    onIgnored?.(entry);
  }
  return working as S;
}

export const replaySpace = <T extends SpaceType>(
  type: T,
  entries: readonly SpaceLogEntry[],
): StateOf<T> => applySpace(emptyState(type), entries);

/**
 * The entries of one space that this device has, their replayed state, and their cached form. The
 * state covers the log as far as it was read without a gap. The answer to a send can lie beyond a
 * gap and waits there, because what other members wrote in between can change its effect.
 */
import type { MessageId } from '#/base/ids';
import { isRecord } from '#/base/json';
import type { ServerMessage, SpaceType } from '#/model/records';
import { decodeOp, isSnapshotOp, OP_VERSION } from '#/spaces/core/ops/opFormat';
import { applySpace } from '#/spaces/core/replay/applySpace';
import {
  emptyState,
  type JsonObject,
  type SpaceLogEntry,
  type SpaceState,
} from '#/spaces/core/types';
import { bySeq } from '#/spaces/core/values/order';

type CachedEntry = Omit<SpaceLogEntry, 'op'> & { body: string };

export interface SpaceLog {
  readonly confirmed: SpaceState;
  /** Grows with every change. */
  readonly revision: number;
  has(messageId: MessageId): boolean;
  /** Whether the replay applied the operation. Undefined until the log was read up to it. */
  isApplied(messageId: MessageId): boolean | undefined;
  /** In the order of the log, up to the first gap. */
  entries(): readonly SpaceLogEntry[];
  /** The entries beyond the first gap. */
  beyondGap(): SpaceLogEntry[];
  /** Takes messages in their order, of which the first follows the last one that was read. */
  takeRead(messages: readonly ServerMessage[]): void;
  /** Takes the answer to a send. */
  takeSent(message: ServerMessage): void;
  /**
   * Returns whether the text holds a log that was read to its end. Throws, and takes nothing, when
   * the text is damaged.
   */
  readCache(text: string): boolean;
  cacheText(isWhole?: boolean): string;
}

function parseCache(text: string): { cursor: number; entries: CachedEntry[]; isPart: unknown } {
  const stored: unknown = JSON.parse(text);
  const { cursor, entries, isPart }: JsonObject = isRecord(stored) ? stored : { entries: stored };
  if (!Array.isArray(entries)) throw new Error('invalid space cache');
  const usable = entries.filter(
    (entry) => isRecord(entry) && typeof entry.seq === 'number' && typeof entry.body === 'string',
  );
  if (!usable.every(({ at }) => Number.isFinite(at))) throw new Error('invalid space cache');
  return { cursor: Number(cursor) || 0, entries: usable, isPart };
}

const toEntry = ({ id, seq, senderId, createdAt, body }: ServerMessage): CachedEntry => ({
  id,
  seq,
  by: senderId,
  at: Date.parse(createdAt) || 0,
  body,
});

/**
 * Any member can write a false snapshot. So one counts only if it stands for entries that this log
 * lacks; otherwise it could only save time. A fraction would be a state before the first entry.
 */
function withoutFalseStart<E extends SpaceLogEntry>(entry: E, firstSeq: number): E {
  if (!isSnapshotOp(entry.op)) return entry;
  const { upto } = entry.op;
  const isNeeded = Number.isInteger(upto) && Number(upto) < firstSeq;
  return isNeeded ? entry : { ...entry, op: { v: OP_VERSION, t: 'snapshot' } };
}

export function createSpaceLog(type: SpaceType): SpaceLog {
  const read: (SpaceLogEntry & CachedEntry)[] = [];
  const waiting = new Map<number, SpaceLogEntry & CachedEntry>();
  const seqById = new Map<string, number>();
  const ignored = new Set<string>();
  let confirmed = emptyState<SpaceType>(type);
  let revision = 0;
  const beyondGap = () => [...waiting.values()].sort(bySeq);

  /** All entries up to `readUpto` are known or among the given ones. */
  function add(given: readonly CachedEntry[], readUpto: number): void {
    for (const { id, seq, by, at, body } of given) {
      if (!seqById.has(id)) revision += 1;
      seqById.set(id, seq);
      if (seq > confirmed.seq && !waiting.has(seq))
        waiting.set(seq, { id, seq, by, at, body, op: decodeOp(body) });
    }
    const next: typeof read = [];
    let top = Math.max(confirmed.seq, readUpto);
    for (const entry of beyondGap()) {
      if (entry.seq > top + 1) break;
      top = Math.max(top, entry.seq);
      waiting.delete(entry.seq);
      next.push(entry);
    }
    if (next.length === 0) return;
    for (const entry of next) read.push(withoutFalseStart(entry, (read[0] ?? entry).seq));
    revision += 1;
    confirmed = applySpace(confirmed, read.slice(-next.length), ({ id }) => ignored.add(id));
  }

  return {
    get confirmed() {
      return confirmed;
    },
    get revision() {
      return revision;
    },
    has: (messageId) => seqById.has(messageId),
    isApplied(messageId) {
      const seq = seqById.get(messageId);
      return seq === undefined || seq > confirmed.seq ? undefined : !ignored.has(messageId);
    },
    entries: () => read,
    beyondGap,
    takeRead(messages) {
      const entries = messages.filter(({ kind }) => kind === 'op').map(toEntry);
      add(
        entries,
        entries.reduce((top, { seq }) => Math.max(top, seq), 0),
      );
    },
    takeSent: (message) => add([toEntry(message)], 0),
    readCache(text) {
      const { cursor, entries, isPart } = parseCache(text);
      add(entries, cursor);
      // Earlier versions left the mark out, also where they had read nothing but the answer to a send.
      return isPart === undefined ? confirmed.seq > 0 : !isPart;
    },
    cacheText(isWhole = true) {
      const entries = [...read, ...beyondGap()].map(({ id, seq, by, at, body }) => ({
        id,
        seq,
        by,
        at,
        body,
      }));
      return JSON.stringify({ cursor: confirmed.seq, isPart: !isWhole, entries });
    },
  };
}

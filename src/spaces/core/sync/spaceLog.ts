/** The entries of one space that this device has, their replayed state, and their cached form. */
import { isRecord } from '#/base/json';
import type { ServerMessage, SpaceType } from '#/model/records';
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { applySpace, replaySpace } from '#/spaces/core/replay/applySpace';
import { emptyState, type SpaceLogEntry, type SpaceState } from '#/spaces/core/types';

type CachedEntry = Omit<SpaceLogEntry, 'op'> & { body: string };

export interface SpaceLog {
  /** Everything up to here was read. An answer to a send may lie beyond it, with a gap. */
  cursor: number;
  confirmed: SpaceState;
  has(messageId: string): boolean;
  /** In the order of the log. */
  entries(): SpaceLogEntry[];
  take(messages: readonly ServerMessage[]): void;
  /** Throws, and takes nothing, when the text is damaged. */
  readCache(text: string): void;
  cacheText(): string;
}

function parseCache(text: string): { cursor: number; entries: CachedEntry[] } {
  const stored: unknown = JSON.parse(text);
  const { cursor, entries } = isRecord(stored) ? stored : { cursor: 0, entries: stored };
  if (!Array.isArray(entries)) throw new Error('invalid space cache');
  const usable = entries.filter(
    (entry) => isRecord(entry) && typeof entry.seq === 'number' && typeof entry.body === 'string',
  );
  if (!usable.every(({ at }) => Number.isFinite(at))) throw new Error('invalid space cache');
  return { cursor: Number(cursor) || 0, entries: usable };
}

export function createSpaceLog(type: SpaceType): SpaceLog {
  const bySeq = new Map<number, SpaceLogEntry & CachedEntry>();
  const ids = new Set<string>();
  const inOrder = () => [...bySeq.values()].sort((a, b) => a.seq - b.seq);

  function add(given: CachedEntry[]): void {
    const added: SpaceLogEntry[] = [];
    for (const { id, seq, by, at, body } of given) {
      if (bySeq.has(seq)) continue;
      const entry = { id, seq, by, at, body, op: decodeOp(body) };
      bySeq.set(seq, entry);
      ids.add(id);
      added.push(entry);
    }
    if (added.length === 0) return;
    // An entry that fills a gap can change the effect of those after it.
    const fillsGap = added.some(({ seq }) => seq <= log.confirmed.seq);
    log.confirmed = fillsGap ? replaySpace(type, inOrder()) : applySpace(log.confirmed, added);
  }

  const log: SpaceLog = {
    cursor: 0,
    confirmed: emptyState(type),
    has: (messageId) => ids.has(messageId),
    entries: inOrder,
    take: (messages) =>
      add(
        messages
          .filter(({ kind }) => kind === 'op')
          .map(({ id, seq, senderId, createdAt, body }) => ({
            id,
            seq,
            by: senderId,
            at: Date.parse(createdAt) || 0,
            body,
          })),
      ),
    readCache(text) {
      const { cursor, entries } = parseCache(text);
      add(entries);
      log.cursor = Math.max(log.cursor, cursor);
    },
    cacheText() {
      const entries = inOrder().map(({ id, seq, by, at, body }) => ({ id, seq, by, at, body }));
      return JSON.stringify({ cursor: log.cursor, entries });
    },
  };
  return log;
}

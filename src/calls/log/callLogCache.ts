/** Keeps the newest calls in the local store, so that the calls tab has something to show at once. */
import type { CallLogEntry } from '#/net/records';
import type { LocalStore } from '#/store/types';

const KEY = 'call-log:v1';
const MOST_ROWS = 50;

interface CachedCallLog {
  rows: CallLogEntry[];
  savedAt: number;
}

const isEntry = (row: Partial<CallLogEntry> | null) =>
  typeof row?.callId === 'string' && typeof row.startedAt === 'string' && Array.isArray(row.peers);

const isCachedLog = ({ rows, savedAt }: CachedCallLog) =>
  Number.isFinite(savedAt) &&
  savedAt > 0 &&
  Array.isArray(rows) &&
  rows.length <= MOST_ROWS &&
  rows.every(isEntry);

export function createCallLogCache(store: Pick<LocalStore, 'getMeta' | 'setMeta'>) {
  let isDiscarded = false;
  let savedText: string | undefined;

  return {
    async read(): Promise<CachedCallLog | undefined> {
      try {
        const log: CachedCallLog = JSON.parse((await store.getMeta(KEY)) ?? '{}');
        return !isDiscarded && isCachedLog(log)
          ? { rows: log.rows, savedAt: log.savedAt }
          : undefined;
      } catch {
        // An unreadable cache counts as an empty one; the server has the log.
        return undefined;
      }
    },
    save(log: readonly CallLogEntry[]): void {
      const rows = log.slice(0, MOST_ROWS);
      const text = JSON.stringify(rows);
      if (isDiscarded || text === savedText) return;
      savedText = text;
      store.setMeta(KEY, JSON.stringify({ rows, savedAt: Date.now() })).catch(() => {
        if (savedText === text) savedText = undefined;
      });
    },
    discard(): void {
      isDiscarded = true;
      // The session has ended, so a failure can't be reported. The entry stays in its encrypted
      // store.
      store.setMeta(KEY, null).catch(() => undefined);
    },
  };
}

export type CallLogCache = ReturnType<typeof createCallLogCache>;

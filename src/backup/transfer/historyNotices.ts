/** Finds the finished transfers between other devices that this one hasn't told its user about. */
import { checkCancelled } from '#/backup/BackupError';
import type { HistoryTransfer } from '#/net/types';
import type { MetaStore } from './receipt';

const KEY = 'historySeen';
const SEEN_IDS = 30;

/** Keeps a notice from repeating while the store can't be written. */
const seenInMemory = new WeakMap<MetaStore, string[]>();

async function readSeen(store: MetaStore): Promise<string[]> {
  try {
    const ids: unknown[] = JSON.parse((await store.getMeta(KEY)) ?? '[]');
    return ids.filter((id) => typeof id === 'string');
  } catch {
    // At worst a notice shows a second time.
    return [];
  }
}

/** Records the returned transfers as seen. */
export async function historyNotices(
  store: MetaStore,
  transfers: readonly HistoryTransfer[],
  signal?: AbortSignal,
): Promise<HistoryTransfer[]> {
  checkCancelled(signal);
  const finished = transfers.filter(
    ({ state, mine, sending }) => state === 'done' && !mine && !sending,
  );
  if (finished.length === 0) return [];
  const stored = await readSeen(store);
  checkCancelled(signal);
  const seen = new Set([...(seenInMemory.get(store) ?? []), ...stored]);
  const unseen = finished.filter(({ id }) => !seen.has(id));
  if (unseen.length === 0) return [];
  const ids = [...seen, ...unseen.map(({ id }) => id)].slice(-SEEN_IDS);
  seenInMemory.set(store, ids);
  await store.setMeta(KEY, JSON.stringify(ids)).catch(() => {
    // The list in memory covers this run of the app.
  });
  checkCancelled(signal);
  return unseen;
}

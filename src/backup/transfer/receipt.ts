/**
 * The id of a transfer that was restored completely but not yet confirmed to the server. It outlives
 * a restart, because only the confirmation makes the account's other devices show their notice.
 */
import { ApiError } from '#/base/errors';
import type { HistorySession } from '#/net/types';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { historyJob } from './historyJob';

export type MetaStore = Pick<LocalStore, 'getMeta' | 'setMeta'>;
type Calls = Pick<HistorySession, 'historyEnd'>;

export const RECEIPT_MS = 5000;
const KEY = 'historyReceipt';
/** The server has nothing left to confirm. */
const FINAL_STATUSES = [400, 403, 404, 410];

const receipts = new WeakMap<MetaStore, { id: string; dirty: boolean }>();
const confirmations = new WeakMap<MetaStore, { id: string; done: Promise<void> }>();

export const keepHistoryReceipt = (store: MetaStore, id: string): void =>
  void receipts.set(store, { id, dirty: true });

/** A failure gives undefined: the receipt stays as it was, and the next flush tries again. */
const withReceipt = <Result>(work: () => Promise<Result>) =>
  withRows(KEY, work).catch(() => undefined);

async function save(store: MetaStore, signal?: AbortSignal) {
  const receipt = receipts.get(store);
  if (!receipt?.dirty || signal?.aborted) return;
  await store.setMeta(KEY, receipt.id);
  receipt.dirty = false;
}

async function confirm(calls: Calls, store: MetaStore, id: string, signal?: AbortSignal) {
  try {
    const end = (inner: AbortSignal) => calls.historyEnd(id, { done: true }, inner);
    await historyJob(signal).run(end, Date.now() + RECEIPT_MS);
  } catch (error) {
    if (!(error instanceof ApiError && FINAL_STATUSES.includes(error.status))) throw error;
  }
  await withReceipt(async () => {
    if (signal?.aborted) return;
    // A newer receipt may have replaced this one meanwhile.
    if ((await store.getMeta(KEY)) === id) await store.setMeta(KEY, null);
    if (receipts.get(store)?.id === id) receipts.delete(store);
  });
}

/** Confirms the store's receipt, if it has one. Rejects when the receipt remains unconfirmed. */
export async function flushHistoryReceipt(
  calls: Calls,
  store: MetaStore,
  signal?: AbortSignal,
): Promise<void> {
  if (signal?.aborted) return;
  await withReceipt(() => save(store, signal));
  const id = receipts.get(store)?.id ?? (await withReceipt(() => store.getMeta(KEY)));
  if (!id || signal?.aborted) return;
  const running = confirmations.get(store);
  if (running?.id === id) return running.done;
  const done = confirm(calls, store, id, signal).finally(() => {
    if (confirmations.get(store)?.id === id) confirmations.delete(store);
  });
  confirmations.set(store, { id, done });
  return done;
}

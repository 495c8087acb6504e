/** The new device's side of a transfer: downloads the parts as the restore needs them. */
import type { ByteSource } from '#/backup/file/records';
import {
  type RestoreOptions,
  type RestoreResult,
  type RestoreTarget,
  restoreBackup,
} from '#/backup/file/restoreBackup';
import { concatBytes } from '#/crypto/bytes';
import type { HistorySession, HistoryTransfer } from '#/net/types';
import { type HistoryClient, historyCalls } from './historyCalls';
import { type HistoryJob, historyJob, persist } from './historyJob';
import { flushHistoryReceipt, keepHistoryReceipt, type MetaStore, RECEIPT_MS } from './receipt';

export interface ReceiveOptions
  extends Pick<RestoreOptions, 'userId' | 'code' | 'context' | 'mayReturn' | 'onProgress'> {
  transfer: Pick<HistoryTransfer, 'id' | 'parts'>;
  /** Everything was stored, and the receipt now takes care of ending the request. */
  onRestored?(): void;
  signal?: AbortSignal;
}

/**
 * Returns a reader that gives exactly `length` bytes per call until the parts run out, then
 * whatever is left. Bytes past a read are kept for the next one: with parts of 15,000 bytes, two
 * reads of 10,000 fetch parts 0 and 1 and leave 10,000, so a third downloads nothing. Reads must
 * not overlap, because they share `unread` and `nextPart`.
 */
export function historySource(
  calls: HistorySession,
  id: string,
  parts: number,
  signal?: AbortSignal,
): ByteSource {
  const job = historyJob(signal, calls.signal);
  let unread: Uint8Array = new Uint8Array(0);
  let nextPart = 0;
  return async (length) => {
    job.check();
    const pieces = [unread];
    for (let have = unread.length; have < length && nextPart < parts; nextPart++) {
      // `nextPart` moves on only after the download has succeeded, so each retry asks for the same
      // part.
      const part = await persist((inner) => calls.historyPart(id, nextPart, inner), job);
      pieces.push(part);
      have += part.length;
    }
    const bytes = pieces.length > 1 ? concatBytes(...pieces) : unread;
    unread = bytes.subarray(length);
    return bytes.subarray(0, length);
  };
}

/** Reads end as soon as the job is cancelled. A write that has started always finishes. */
function cancellable(store: RestoreTarget, job: HistoryJob): RestoreTarget {
  // Writes bypass `job.run`, which would stop waiting for them on cancellation. The second check
  // stops the restore once the write is done.
  async function whole(write: () => Promise<void>) {
    job.check();
    await write();
    job.check();
  }
  return {
    list: (...page) => job.run(() => store.list(...page)),
    hasMedia: (mediaId) => job.run(() => store.hasMedia(mediaId)),
    getMeta: (key) => job.run(() => store.getMeta(key)),
    put: (...change) => whole(() => store.put(...change)),
    putMedia: (chatId, media) => whole(() => store.putMedia(chatId, media)),
  };
}

export async function receiveHistory(
  client: HistoryClient,
  store: RestoreTarget & MetaStore,
  { transfer, onRestored, signal, ...options }: ReceiveOptions,
): Promise<RestoreResult> {
  const calls = historyCalls(client, options.userId);
  const job = historyJob(signal, calls.signal);
  try {
    const read = historySource(calls, transfer.id, transfer.parts, signal);
    const result = await restoreBackup(cancellable(store, job), { ...options, read, signal: job });
    job.check();
    if (result.complete && result.waiting === 0) {
      // The receipt must exist before `onRestored`, after which closing the sheet no longer ends
      // the request. An incomplete restore skips both, so closing still ends it.
      keepHistoryReceipt(store, transfer.id);
      onRestored?.();
      const confirm = (inner: AbortSignal) => flushHistoryReceipt(calls, store, inner);
      await job.run(confirm, Date.now() + RECEIPT_MS).catch(() => {
        // The receipt stays, and the poll for offers confirms it later.
      });
      // The catch above also swallows a cancellation, so it has to be raised again here.
      job.check();
    }
    return result;
  } catch (error) {
    throw job.failure(error);
  }
}

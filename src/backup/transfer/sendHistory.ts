/**
 * The old device's side of a transfer: takes the request and uploads a backup stream in parts. The
 * stream is encrypted with the code that the new device shows, which the server never sees.
 */

import {
  type BackupOptions,
  type BackupSource,
  type BackupTally,
  createBackup,
  NOTHING_WRITTEN,
} from '#/backup/file/createBackup';
import { ApiError } from '#/base/errors';
import { DAY_MS } from '#/base/time';
import { HistoryError } from './HistoryError';
import { endRequest, type HistoryClient, historyCalls, sentInThisRun } from './historyCalls';
import { type HistoryJob, historyJob, persist } from './historyJob';

export const HISTORY_PART = 4 * 1024 * 1024;

export type HistoryRange = 'all' | '90d' | '30d';

export const historySince = (range: HistoryRange, now: number): string | undefined =>
  range === 'all' ? undefined : new Date(now - (range === '90d' ? 90 : 30) * DAY_MS).toISOString();

export interface SendOptions
  extends Pick<BackupOptions, 'userId' | 'code' | 'chatIds' | 'since' | 'attachments'> {
  id: string;
  onProgress?(progress: BackupTally & { parts: number }): void;
  signal?: AbortSignal;
  partSize?: number;
}

/** Collects chunks and uploads every `size` bytes as soon as they are there. */
function cutIntoParts(size: number, upload: (part: Uint8Array) => Promise<void>) {
  const pending = new Uint8Array(size);
  let filled = 0;
  async function flush() {
    if (filled === 0) return;
    // A copy, because an abandoned attempt may still read its bytes when the buffer is reused.
    await upload(pending.slice(0, filled));
    filled = 0;
  }
  async function write(chunk: Uint8Array) {
    for (let at = 0; at < chunk.length; ) {
      const piece = chunk.subarray(at, at + size - filled);
      pending.set(piece, filled);
      filled += piece.length;
      at += piece.length;
      if (filled === size) await flush();
    }
  }
  return { write, flush };
}

const cancellable = (store: BackupSource, job: HistoryJob): BackupSource => ({
  maxSeq: (chatId) => job.run(() => store.maxSeq(chatId)),
  list: (...page) => job.run(() => store.list(...page)),
  getMedia: (mediaId) => job.run(() => store.getMedia(mediaId)),
});

export async function sendHistory(
  client: HistoryClient,
  store: BackupSource,
  { id, onProgress, signal, partSize = HISTORY_PART, ...content }: SendOptions,
): Promise<BackupTally> {
  const calls = historyCalls(client, content.userId);
  const job = historyJob(signal, calls.signal);
  let tally = NOTHING_WRITTEN;
  let parts = 0;
  function report(latest = tally) {
    tally = latest;
    onProgress?.({ ...tally, parts });
  }
  const { write, flush } = cutIntoParts(partSize, async (part) => {
    await persist((inner) => calls.historyPutPart(id, parts, part, inner), job);
    parts++;
    report();
  });

  job.check();
  sentInThisRun.add(id);
  let step: 'take' | 'upload' | 'ready' = 'take';
  try {
    await job.run((inner) => calls.historyTake(id, inner));
    step = 'upload';
    const stream = { ...content, write, onProgress: report, signal: job };
    tally = await createBackup(cancellable(store, job), stream);
    if (tally.messages === 0) throw new HistoryError('nothing');
    await flush();
    job.check();
    step = 'ready';
    await persist((inner) => calls.historyReady(id, parts, inner), job);
    return tally;
  } catch (error) {
    // After a refused take the transfer is another sender's, and after "ready" the new device may
    // already be downloading. Ending it would break either.
    const isTakenElsewhere = step === 'take' && error instanceof ApiError && error.status === 404;
    if (step !== 'ready' && !isTakenElsewhere) {
      const ended = endRequest(calls, id);
      if (!job.aborted) await ended;
    }
    // If the request could not be ended now, the next poll in `watchHistoryOffers` ends it.
    sentInThisRun.delete(id);
    throw job.failure(error);
  }
}

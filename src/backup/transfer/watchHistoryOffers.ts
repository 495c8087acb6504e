/**
 * Polls the account's transfers while the app is in front: reports requests of other devices and
 * finished transfers, ends those that this device no longer sends, and confirms a pending receipt.
 * Failures are never shown.
 */
import { isTransient } from '#/base/errors';
import { deliveryRetryDelay, serverWait } from '#/base/retry';
import { longerWait } from '#/base/wait';
import { linkSignals } from '#/net/http/linkedSignal';
import { createRetryHolds } from '#/net/http/readPolicy';
import { createSyncLoop } from '#/net/stream/syncLoop';
import type { HistorySession, HistoryTransfer } from '#/net/types';
import { endRequest, historyOffer, sentInThisRun } from './historyCalls';
import { historyNotices } from './historyNotices';
import { flushHistoryReceipt, type MetaStore } from './receipt';

const INTERVAL_MS = 20_000;
const MIN_GAP_MS = 5000;
const MAX_FAILURES = 5;
const AFTER_MAX_FAILURES_MS = 300_000;

/** By account, so that the server's wait outlives a restart of the poll. */
const retryHoldOf = createRetryHolds();

export interface OffersWatch {
  calls: Pick<HistorySession, 'signal' | 'historyTransfers' | 'historyEnd'>;
  store: MetaStore;
  isVisible(): boolean;
  isLocked(): boolean;
  /** Called in every pass for as long as the request is unanswered. */
  onOffer(transfer: HistoryTransfer): void;
  onNotice(transfer: HistoryTransfer): void;
}

/** The app ended while it was sending. The asking device would wait until the server gives up. */
const isAbandoned = ({ id, state, sending }: HistoryTransfer) =>
  sending && state === 'uploading' && !sentInThisRun.has(id);

/** False when the app left the foreground meanwhile. */
async function readTransfers(watch: OffersWatch, signal: AbortSignal): Promise<boolean> {
  const { calls, store, isLocked } = watch;
  const transfers = await calls.historyTransfers(signal);
  if (signal.aborted || !watch.isVisible()) return false;
  const offer = historyOffer(transfers);
  if (offer) watch.onOffer(offer);
  const notices = isLocked() ? [] : await historyNotices(store, transfers, signal);
  for (const notice of notices) if (!isLocked()) watch.onNotice(notice);
  for (const { id } of transfers.filter(isAbandoned)) await endRequest(calls, id);
  await flushHistoryReceipt(calls, store, signal).catch((error) => {
    // Only a failing connection slows the poll down. The next pass tries the receipt again.
    if (isTransient(error)) throw error;
  });
  return true;
}

/** `wake` asks for an early pass. The poll sleeps in the background until it is woken. */
export function watchHistoryOffers(watch: OffersWatch): { wake(): void; stop(): void } {
  const hold = retryHoldOf(watch.calls.signal);
  const running = linkSignals(watch.calls.signal);
  const { signal } = running;
  let failures = 0;

  function stop() {
    running.abort(undefined);
    running.close();
    loop.stop();
  }

  function waitAfter(error: unknown): number | undefined {
    const delay = signal.aborted ? undefined : deliveryRetryDelay(error, failures, Infinity);
    if (delay === undefined) return void stop();
    failures = Math.min(failures + 1, MAX_FAILURES);
    hold.wait = longerWait(hold.wait, serverWait(error));
    loop.holdDuring(hold.wait);
    const waitMs = Math.max(failures === MAX_FAILURES ? AFTER_MAX_FAILURES_MS : INTERVAL_MS, delay);
    loop.hold(waitMs);
    return waitMs;
  }

  const loop = createSyncLoop(async () => {
    if (signal.aborted || !watch.isVisible()) return undefined;
    try {
      if (!(await readTransfers(watch, signal))) return undefined;
      failures = 0;
      return INTERVAL_MS;
    } catch (error) {
      return waitAfter(error);
    }
  }, MIN_GAP_MS);

  loop.holdDuring(hold.wait);
  loop.arm(0);
  return { wake: loop.wake, stop };
}

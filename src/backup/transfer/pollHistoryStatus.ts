/** Follows this device's own request on the server, every three seconds while all is well. */
import { deliveryRetryDelay, serverRetryAt, sleep } from '#/base/retry';
import { RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { HistorySession, HistoryTransfer } from '#/net/types';

const STEP_MS = 3000;
const MAX_FAILURES = 5;

export interface StatusPoll {
  api: Pick<HistorySession, 'historyTransfers'>;
  id: string;
  /** Shared by all polls of one request, so that a restart still honours the server's wait. */
  state: { notBefore: number };
  signal: AbortSignal;
  /** Gets undefined when the server no longer lists the request. False ends the poll. */
  onTransfer(transfer: HistoryTransfer | undefined): Promise<boolean>;
  /** A permanent failure, or the fifth in a row, ended the poll. */
  onError(error: unknown): void;
}

async function sleepUntil(time: number, signal: AbortSignal) {
  while (Date.now() < time) await sleep(Math.min(RETRY_TIMER_MAX, time - Date.now()), signal);
}

/** Resolves when the poll has ended. After an abort it calls nothing back. */
export async function pollHistoryStatus(poll: StatusPoll): Promise<void> {
  const { api, id, state, signal } = poll;
  for (let failures = 0; ; ) {
    try {
      await sleepUntil(Math.max(Date.now() + STEP_MS, state.notBefore), signal);
      const transfers = await api.historyTransfers(signal);
      if (signal.aborted) return;
      failures = 0;
      if (!(await poll.onTransfer(transfers.find((transfer) => transfer.id === id)))) return;
    } catch (error) {
      if (signal.aborted) return;
      const delay = deliveryRetryDelay(error, failures++);
      state.notBefore = Math.max(state.notBefore, serverRetryAt(error));
      if (delay === undefined || failures === MAX_FAILURES) return poll.onError(error);
      state.notBefore = Math.max(state.notBefore, Date.now() + delay);
    }
  }
}

/** Follows this device's own request on the server, every three seconds while all is well. */
import { deliveryRetryDelay, serverWait, sleep } from '#/base/retry';
import { isWaiting, longerWait, msLeft, type Wait, waitFor } from '#/base/wait';
import { RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { HistorySession, HistoryTransfer } from '#/net/types';

const STEP_MS = 3000;
const MAX_FAILURES = 5;

export interface StatusPoll {
  api: Pick<HistorySession, 'historyTransfers'>;
  id: string;
  /** Shared by all polls of one request, so that a restart still honours the server's wait. */
  state: { wait: Wait };
  signal: AbortSignal;
  /** Gets undefined when the server no longer lists the request. False ends the poll. */
  onTransfer(transfer: HistoryTransfer | undefined): Promise<boolean>;
  /** A permanent failure, or the fifth in a row, ended the poll. */
  onError(error: unknown): void;
}

async function sleepThrough(wait: Wait, signal: AbortSignal) {
  while (isWaiting(wait)) await sleep(Math.min(RETRY_TIMER_MAX, msLeft(wait)), signal);
}

/** Resolves when the poll has ended. After an abort it calls nothing back. */
export async function pollHistoryStatus(poll: StatusPoll): Promise<void> {
  const { api, id, state, signal } = poll;
  for (let failures = 0; ; ) {
    try {
      await sleepThrough(longerWait(waitFor(STEP_MS), state.wait), signal);
      const transfers = await api.historyTransfers(signal);
      if (signal.aborted) return;
      failures = 0;
      if (!(await poll.onTransfer(transfers.find((transfer) => transfer.id === id)))) return;
    } catch (error) {
      if (signal.aborted) return;
      const delay = deliveryRetryDelay(error, failures++);
      state.wait = longerWait(state.wait, serverWait(error));
      if (delay === undefined || failures === MAX_FAILURES) return poll.onError(error);
      state.wait = longerWait(state.wait, waitFor(delay));
    }
  }
}

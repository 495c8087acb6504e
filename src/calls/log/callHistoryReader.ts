/**
 * Reads the call log while it is started. Its pacing and its count of failures outlive a run, so
 * leaving and reopening the tab doesn't hammer a failing server.
 */
import type { UserId } from '#/base/ids';
import { type Off, offAll } from '#/base/listeners';
import {
  createReadPolicies,
  failedRead,
  onReaderResume,
  readWait,
  recoverRead,
  skipBackoff,
} from '#/net/http/readPolicy';
import type { CallLogEntry } from '#/net/records';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import type { CallsApi } from '#/net/types';

const MIN_GAP_MS = 1000;
const POLL_MS = 30_000;
/**
 * With events announcing changes, polling is only a safety net and runs half as often.
 */
const POLL_WITH_EVENTS_MS = 60_000;

const policyOf = createReadPolicies();

export interface CallHistoryOptions {
  api: Pick<CallsApi, 'historySession'>;
  userId: UserId;
  isVisible(): boolean;
  onData(rows: CallLogEntry[]): void;
  onFailure(isFailing: boolean): void;
}

export function createCallHistoryReader(options: CallHistoryOptions) {
  const { api, userId, isVisible, onData, onFailure } = options;
  const session = api.historySession(userId);
  const { timing, budget } = policyOf(session.signal, userId);
  let loop: SyncLoop | undefined;
  let hasEvents = false;
  /** Raised when the log changed, which makes the answer of a read in flight outdated. */
  let generation = 0;
  // The rows last handed to `onData`, compared by reference.
  let delivered: CallLogEntry[] | undefined;

  const interval = () => (hasEvents ? POLL_WITH_EVENTS_MS : POLL_MS);

  // Returns the wait in milliseconds before the next read, or undefined when none should follow.
  async function read(signal: AbortSignal): Promise<number | undefined> {
    if (budget.stopped || session.signal.aborted) return undefined;
    // A wake can come during the back-off; the read then only returns what is left of it.
    if (readWait(timing) > 0) return readWait(timing);
    // While hidden, no request is made, but the loop keeps its rhythm.
    if (!isVisible()) return interval();
    timing.lastRun = Date.now();
    const startedIn = generation;
    try {
      const rows = await session.history(signal);
      // If `invalidate` raises the generation from 3 to 4 during a read, the answer from 3 is
      // dropped here, and neither the rows nor the failure count change.
      if (signal.aborted || generation !== startedIn) return interval();
      Object.assign(budget, { failures: 0, permanent: false });
      if (rows !== delivered) onData(rows);
      delivered = rows;
      onFailure(false);
      return interval();
    } catch (error) {
      // An aborted read is no failure, so it doesn't use up the budget.
      if (signal.aborted || session.signal.aborted) return undefined;
      onFailure(true);
      return failedRead(timing, budget, error) ? readWait(timing) : undefined;
    }
  }

  const wake = () => loop?.wake();

  function recover(): void {
    recoverRead(budget);
    wake();
  }

  return {
    start(): Off {
      const run = new AbortController();
      loop = createSyncLoop(() => read(run.signal), MIN_GAP_MS);
      // Waits out a back-off left from an earlier run.
      loop.arm(readWait(timing));
      // Shows a failure that is still standing at once, before the first read of this run has
      // finished.
      onFailure(budget.stopped || budget.failures > 0);
      return offAll(() => run.abort(), loop.stop, onReaderResume(recover));
    },
    reload() {
      // Unlike `recover`, this clears the whole budget by itself and skips the back-off, so
      // reading resumes even after it was given up.
      Object.assign(budget, { failures: 0, stopped: false, permanent: false });
      skipBackoff(timing);
      wake();
    },
    invalidate() {
      generation += 1;
      // Forgotten so that the next rows are delivered even if they are the same array.
      delivered = undefined;
      wake();
    },
    streamReady(withCallHistory: boolean) {
      hasEvents = withCallHistory;
      recover();
    },
    streamClosed() {
      // Tested before the flag is lowered: only a stream that carried call-log events leaves a gap
      // that an immediate read has to fill.
      if (hasEvents) wake();
      hasEvents = false;
    },
    /** A server without call-log events only says that something changed. */
    legacySignal() {
      if (!hasEvents) wake();
    },
  };
}

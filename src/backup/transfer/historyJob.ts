/**
 * Cancellation, deadlines and retries for the steps of a transfer. A cancelled step ends at once,
 * even when its work ignores the signal.
 */
import { BackupError, type Cancellation, checkCancelled } from '#/backup/BackupError';
import { timeoutError } from '#/base/errors';
import { deliveryRetryDelay, sleep } from '#/base/retry';
import { linkSignals } from '#/net/http/linkedSignal';
import { asHistoryError } from './HistoryError';

/** The time that one call may take, including all of its retries. */
export const HISTORY_PATIENCE = 180_000;

type Work<Result> = (signal: AbortSignal) => Promise<Result>;

export interface HistoryJob extends Cancellation {
  /** Throws the `BackupError` "cancelled" once the job is cancelled. */
  check(): void;
  /** `deadline` is a time in milliseconds since the epoch. */
  run<Result>(work: Work<Result>, deadline?: number): Promise<Result>;
  /** What the caller of a failed operation gets to see. */
  failure(error: unknown): unknown;
}

export function historyJob(...signals: (AbortSignal | undefined)[]): HistoryJob {
  const job: HistoryJob = {
    get aborted() {
      return signals.some((signal) => signal?.aborted);
    },
    check: () => checkCancelled(job),
    failure: (error) => (job.aborted ? new BackupError('cancelled') : asHistoryError(error)),
    async run(work, deadline = Infinity) {
      job.check();
      if (Date.now() >= deadline) throw timeoutError();
      const inner = linkSignals(...signals);
      const timer = Number.isFinite(deadline)
        ? setTimeout(() => inner.abort(timeoutError()), deadline - Date.now())
        : undefined;
      const interrupted = new Promise<never>((_, reject) =>
        inner.signal.addEventListener('abort', () => reject(timeoutError())),
      );
      try {
        const result = await Promise.race([interrupted, work(inner.signal)]);
        // Timers don't run while the app is in the background.
        if (Date.now() > deadline) throw timeoutError();
        return result;
      } finally {
        clearTimeout(timer);
        inner.close();
        // Cancellation wins over any other outcome.
        job.check();
      }
    },
  };
  return job;
}

/** Repeats a call after transient failures until `HISTORY_PATIENCE` is used up. */
export async function persist<Result>(call: Work<Result>, job: HistoryJob): Promise<Result> {
  const deadline = Date.now() + HISTORY_PATIENCE;
  for (let attempt = 0; ; attempt++) {
    try {
      return await job.run(call, deadline);
    } catch (error) {
      const delay = deliveryRetryDelay(error, attempt, Math.max(0, deadline - Date.now()));
      if (delay === undefined) throw error;
      await job.run((signal) => sleep(delay, signal), deadline);
    }
  }
}

/**
 * When a space may contact the server again after a failure. The back-off is each space's own;
 * a wait that the server asks for holds every space of the account.
 */
import { ApiError, isTransient } from '#/base/errors';
import { backoff, serverWait } from '#/base/retry';
import { longerWait, msLeft, NO_WAIT, type Wait, waitFor } from '#/base/wait';
import { createTicker, RETRY_TIMER_MAX } from '#/net/stream/syncLoop';

const BACKOFF_CAP_MS = 60_000;

/** How long each account is held, keyed by an object that lives as long as it does. */
const spaceRetryHolds = new WeakMap<object, Wait>();

export interface RetryPacing {
  /** Whether requests must wait. If so, the automatic retry is planned for the end of the wait. */
  mustWait(): boolean;
  /** Backs off when the error can pass by itself, or when forced. */
  failed(error: unknown, isForced?: boolean): void;
  /** Ends the back-off. A planned retry stays, because it may be for another request that failed. */
  succeeded(): void;
  /** Ends this space's back-off early. A wait that the server asked for still holds. */
  skipBackoff(): void;
  cancelRetry(): void;
}

/** Without `retry` nothing happens on a timer. */
export function createRetryPacing(account: object, retry?: () => void): RetryPacing {
  const timer = retry && createTicker(retry);
  const hold = () => spaceRetryHolds.get(account) ?? NO_WAIT;
  const retryIn = (delayMs: number) => timer?.arm(Math.min(RETRY_TIMER_MAX, delayMs));
  let failures = 0;
  let pause = NO_WAIT;

  return {
    mustWait() {
      const leftMs = msLeft(longerWait(pause, hold()));
      if (leftMs > 0) retryIn(leftMs);
      return leftMs > 0;
    },
    failed(error, isForced = false) {
      const status = error instanceof ApiError ? error.status : undefined;
      if (!isForced && !isTransient(error) && status !== 408) return;
      spaceRetryHolds.set(account, longerWait(hold(), serverWait(error)));
      const delayMs = Math.max(backoff(failures++, BACKOFF_CAP_MS), msLeft(hold()));
      if (timer || status === 429) pause = waitFor(delayMs);
      retryIn(delayMs);
    },
    succeeded() {
      failures = 0;
      pause = NO_WAIT;
    },
    skipBackoff() {
      pause = NO_WAIT;
    },
    cancelRetry: () => timer?.cancel(),
  };
}

/**
 * When a space may contact the server again after a failure. The back-off is each space's own;
 * a wait that the server asks for holds every space of the account.
 */
import { ApiError, isTransient } from '#/base/errors';
import { backoff, serverRetryAt } from '#/base/retry';
import { createTicker, RETRY_TIMER_MAX } from '#/net/stream/syncLoop';

const BACKOFF_CAP_MS = 60_000;

/** The time until which each account is held, keyed by an object that lives as long as it does. */
const spaceRetryHolds = new WeakMap<object, number>();

export interface RetryPacing {
  /** Whether requests must wait. If so, the automatic retry is planned for the end of the wait. */
  mustWait(): boolean;
  /** Backs off when the error can pass by itself, or when forced. */
  failed(error: unknown, isForced?: boolean): void;
  succeeded(): void;
  /** Ends this space's back-off early. A wait that the server asked for still holds. */
  skipBackoff(): void;
  cancelRetry(): void;
}

/** Without `retry` nothing happens on a timer. */
export function createRetryPacing(account: object, retry?: () => void): RetryPacing {
  const timer = retry && createTicker(retry);
  const heldUntil = () => spaceRetryHolds.get(account) ?? 0;
  const retryIn = (delayMs: number) => timer?.arm(Math.min(RETRY_TIMER_MAX, delayMs));
  let failures = 0;
  let notBefore = 0;

  return {
    mustWait() {
      const leftMs = Math.max(notBefore, heldUntil()) - Date.now();
      if (leftMs > 0) retryIn(leftMs);
      return leftMs > 0;
    },
    failed(error, isForced = false) {
      const status = error instanceof ApiError ? error.status : undefined;
      if (!isForced && !isTransient(error) && status !== 408) return;
      spaceRetryHolds.set(account, Math.max(heldUntil(), serverRetryAt(error)));
      const delayMs = Math.max(backoff(failures++, BACKOFF_CAP_MS), heldUntil() - Date.now());
      if (timer || status === 429) notBefore = Date.now() + delayMs;
      retryIn(delayMs);
    },
    succeeded() {
      failures = 0;
      notBefore = 0;
      timer?.cancel();
    },
    skipBackoff() {
      notBefore = 0;
    },
    cancelRetry: () => timer?.cancel(),
  };
}

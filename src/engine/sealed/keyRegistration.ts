/**
 * Registers this device's keys once per engine start, retrying until it succeeds. If a group's
 * device limit prevents that, the user is told once.
 */

import { ApiError, isTransient } from '#/base/errors';
import { backoff, rateLimitMs } from '#/base/retry';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import type { E2EE } from '#/crypto/types';
import { storeFailed } from '#/engine/chatErrors';
import { createTicker, RETRY_TIMER_MAX } from '#/net/stream/syncLoop';

export interface KeyRegistration {
  stop(): void;
  /** Not before the time that the server asked for. */
  retryNow(): void;
}

/**
 * Starts the first try at once. Success, a lasting error and `stop` all set `isStopped`, after
 * which `run` does nothing, so `retryNow` can't revive it.
 */
export function keepRegistered(enc: E2EE, onDeviceLimit: () => void): KeyRegistration {
  let isStopped = false;
  let isRunning = false;
  let failures = 0;
  let pause = NO_WAIT;
  const ticker = createTicker(() => void run());

  function failed(error: unknown) {
    if (error instanceof ApiError && error.code === 'group_device_limit') {
      isStopped = true;
      onDeviceLimit();
      return;
    }
    const wait = rateLimitMs(error);
    if (!isTransient(error) || !Number.isFinite(wait)) {
      isStopped = true;
      return;
    }
    // The longest of the three counts: if the server asks for 8000 ms and the backoff is shorter,
    // the pause is 8000 ms.
    pause = waitFor(Math.max(1000, wait, backoff(failures, 60_000)));
    failures += 1;
    ticker.arm(Math.min(RETRY_TIMER_MAX, msLeft(pause)));
  }

  async function run() {
    if (isStopped || isRunning) return;
    const wait = msLeft(pause);
    // The timer may fire early because it is capped at `RETRY_TIMER_MAX`, and `retryNow` may come
    // at any time. Both wait here for the rest of the pause.
    if (wait > 0) {
      ticker.arm(Math.min(RETRY_TIMER_MAX, wait));
      return;
    }
    ticker.cancel();
    isRunning = true;
    try {
      await enc.ensureRegistered().catch(storeFailed);
      isStopped = true;
    } catch (error) {
      // A failure that arrives after `stop` must not arm the timer again or tell the user about
      // the limit.
      if (!isStopped) failed(error);
    } finally {
      isRunning = false;
    }
  }

  void run();
  return {
    stop() {
      isStopped = true;
      ticker.cancel();
    },
    retryNow: () => void run(),
  };
}

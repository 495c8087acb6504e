/**
 * Sends read marks to the server, one chat per second. Nothing is sent while a Retry-After lasts,
 * and a mark that the server refuses for good is dropped.
 */
import { isFinalRefusal } from '#/base/errors';
import { backoff, serverWait } from '#/base/retry';
import { isWaiting, longerWait, msLeft } from '#/base/wait';
import type { DueRead, ReadSender } from '#/engine/queues.types';
import type { RetryHold } from '#/net/http/readPolicy';
import { createSyncLoop } from '#/net/stream/syncLoop';

const GAP_MS = 1000;
const LONGEST_BACKOFF_MS = 60_000;
const COUNTED_FAILURES = 6;

export interface ReadSenderOptions {
  /** Fires when the run ends. */
  signal: AbortSignal;
  /** The account that the sender was made for is still signed in. */
  owns(): boolean;
  /** Shared with the passes, so that a Retry-After delays both. */
  hold: RetryHold;
  /** The hold may have been raised. */
  onHold(): void;
  next(): DueRead | undefined;
}

export function createReadSender(options: ReadSenderOptions): ReadSender {
  const { signal, owns, hold, onHold, next } = options;
  let isStopped = false;
  let failures = 0;
  const isActive = () => !isStopped && !signal.aborted && owns();

  function failed(due: DueRead, error: unknown): number {
    if (isFinalRefusal(error)) {
      failures = 0;
      due.settle(false);
      return GAP_MS;
    }
    hold.wait = longerWait(hold.wait, serverWait(error));
    loop.holdDuring(hold.wait);
    onHold();
    const wait = Math.max(GAP_MS, backoff(failures, LONGEST_BACKOFF_MS));
    failures = Math.min(failures + 1, COUNTED_FAILURES);
    return wait;
  }

  async function sendOne(): Promise<number | undefined> {
    if (!isActive()) return undefined;
    if (isWaiting(hold.wait)) {
      loop.holdDuring(hold.wait);
      return msLeft(hold.wait);
    }
    const due = next();
    if (!due) return undefined;
    try {
      await due.send(signal);
    } catch (error) {
      return isActive() ? failed(due, error) : undefined;
    }
    if (!isActive()) return undefined;
    failures = 0;
    due.settle(true);
    return GAP_MS;
  }

  const loop = createSyncLoop(sendOne, GAP_MS);
  return {
    wake() {
      if (!isActive()) return;
      loop.holdDuring(hold.wait);
      loop.wake();
    },
    stop() {
      isStopped = true;
      loop.stop();
    },
  };
}

/** Reads a call's record again and again. A call that was accepted never gives up on the network. */
import { ApiError, isTransient } from '#/base/errors';
import { backoff, serverWait } from '#/base/retry';
import { t } from '#/i18n/t';
import type { CallRecord } from '#/net/records';
import { createSyncLoop } from '#/net/stream/syncLoop';
import { isLiveStatus } from './endTexts';

const MIN_GAP_MS = 1000;
const RINGING = { intervalMs: 1500, backoffCapMs: 8000, mostFailures: 8 };
/**
 * With an infinite limit the number of failures never ends the poll, but an error that isn't
 * transient still does.
 */
const ACCEPTED = { intervalMs: 3000, backoffCapMs: 15_000, mostFailures: Number.POSITIVE_INFINITY };

export interface RecordPollOptions {
  isAccepted: boolean;
  read(signal: AbortSignal): Promise<CallRecord>;
  onRecord(record: CallRecord): void;
  onGiveUp(endText: string): void;
}

export function startRecordPoll({ isAccepted, read, onRecord, onGiveUp }: RecordPollOptions) {
  const { intervalMs, backoffCapMs, mostFailures } = isAccepted ? ACCEPTED : RINGING;
  const controller = new AbortController();
  const { signal } = controller;
  let failures = 0;

  // Returns the wait before the next read, or undefined after giving up. While ringing, the eighth
  // transient failure in a row gives up; an error that isn't transient does so at once.
  function delayAfter(error: unknown): number | undefined {
    failures += 1;
    if (!isTransient(error) || failures >= mostFailures) {
      const isGone = error instanceof ApiError && error.status === 404;
      onGiveUp(t(isGone ? 'shared.call.ended' : 'shared.call.connectionLost'));
      return undefined;
    }
    const delay = backoff(failures, backoffCapMs);
    loop.holdDuring(serverWait(error));
    loop.hold(delay);
    return delay;
  }

  const loop = createSyncLoop(async () => {
    try {
      const record = await read(signal);
      // A read that finishes after stop() must not reach onRecord.
      if (signal.aborted) return undefined;
      // Only failures in a row count towards the limit.
      failures = 0;
      onRecord(record);
      // Varies the wait by up to a tenth either way: 3000 becomes 2700 to just under 3300 ms. A
      // call that is no longer live yields no next delay.
      return isLiveStatus(record.status) ? intervalMs * (0.9 + 0.2 * Math.random()) : undefined;
    } catch (error) {
      // A read that rejects after stop() is not a failure to report.
      return signal.aborted ? undefined : delayAfter(error);
    }
  }, MIN_GAP_MS);
  loop.arm(intervalMs);

  return {
    wake: loop.wake,
    stop() {
      controller.abort();
      loop.stop();
    },
  };
}

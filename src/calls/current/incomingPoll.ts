/** Asks the server for the user's active call, one request at a time. Failures only slow it down. */
import { serverWait } from '#/base/retry';
import type { ActiveCall, CallRecord } from '#/net/records';
import { createSyncLoop } from '#/net/stream/syncLoop';

const FIRST_MS = 1500;
const KICKED_MS = 300;
const FOREGROUND_MS = 3000;
const SLOW_MS = 15_000;
const STREAMING_MS = 20_000;

export interface IncomingPollOptions {
  read(signal: AbortSignal): Promise<ActiveCall>;
  isForeground(): boolean;
  /** The event stream announces calls, so the poll is then only a safety net. */
  isStreaming(): boolean;
  /** The server must learn something as soon as it can be reached. */
  isUrgent(): boolean;
  onAnswer(call: CallRecord | undefined): void;
}

export function startIncomingPoll({
  read,
  isForeground,
  isStreaming,
  isUrgent,
  onAnswer,
}: IncomingPollOptions) {
  const run = new AbortController();
  let failures = 0;

  function baseDelay(): number {
    if (isUrgent()) return FOREGROUND_MS;
    if (failures >= 3 || !isForeground()) return SLOW_MS;
    return isStreaming() ? STREAMING_MS : FOREGROUND_MS;
  }

  const loop = createSyncLoop(async () => {
    const answer = await read(run.signal).catch((error) => loop.holdDuring(serverWait(error)));
    failures = answer ? 0 : failures + 1;
    if (answer && !run.signal.aborted) onAnswer(answer.call ?? undefined);
    return baseDelay() * (0.85 + 0.3 * Math.random());
  }, KICKED_MS);
  loop.arm(FIRST_MS);

  return {
    kick: loop.wake,
    stop() {
      run.abort();
      loop.stop();
    },
  };
}

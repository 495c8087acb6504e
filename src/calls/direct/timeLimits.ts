/**
 * Notices when a direct connection takes too long to connect, or to come back after it was lost.
 * Timers can be held up in the background, so the owner also calls `check` from time to time.
 */
import { isWaiting, longerWait, NO_WAIT, waitFor } from '#/base/wait';

const DEADLINE_CHECK_MS = 400;
const DEFAULT_CONNECT_WINDOW_MS = 5000;
const CONNECT_LIMIT_MS = 25_000;
const RECONNECT_GRACE_MS = 8000;

export function createTimeLimits(onTooLong: () => void) {
  let isConnecting = false;
  let limit = NO_WAIT;
  let connectWindowMs = DEFAULT_CONNECT_WINDOW_MS;
  let connectWait = NO_WAIT;
  let deadlineCheck: ReturnType<typeof setInterval> | undefined;
  let hasSeenPeer = false;
  let lostSince = 0;
  let grace: ReturnType<typeof setTimeout> | undefined;

  function checkDeadline(): void {
    if (isConnecting && !(isWaiting(connectWait) && isWaiting(limit))) onTooLong();
  }

  function stop(): void {
    clearInterval(deadlineCheck);
    clearTimeout(grace);
  }

  return {
    /** The default applies where the server's `windowMs` is missing. */
    startConnecting(attemptStartedAt: number, windowMs: number): void {
      isConnecting = true;
      limit = waitFor(CONNECT_LIMIT_MS, attemptStartedAt);
      if (Number.isFinite(windowMs)) connectWindowMs = windowMs;
      connectWait = waitFor(connectWindowMs);
      deadlineCheck = setInterval(checkDeadline, DEADLINE_CHECK_MS);
    },
    /** The other end may have waited long for its permissions, so its timeout starts again. */
    peerAnswered(): void {
      if (!hasSeenPeer) connectWait = longerWait(connectWait, waitFor(connectWindowMs));
      hasSeenPeer = true;
    },
    connected(): void {
      stop();
      isConnecting = false;
      lostSince = 0;
    },
    lost(): void {
      if (lostSince) return;
      lostSince = Date.now();
      grace = setTimeout(onTooLong, RECONNECT_GRACE_MS);
    },
    check(): void {
      checkDeadline();
      if (lostSince && Date.now() - lostSince >= RECONNECT_GRACE_MS) onTooLong();
    },
    stop,
  };
}

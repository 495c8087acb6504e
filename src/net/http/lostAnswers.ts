/**
 * Tells when the server answers again after a request got no answer, so that what has failed to load
 * is loaded again. The event stream outlives a short gap, and then nothing else tells.
 */
import { createListeners } from '#/base/listeners';
import { isWaiting, NO_WAIT, waitFor } from '#/base/wait';

const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 5 * 60_000;
/**
 * If answers are missing again within this time after a pause, the next one is longer. A picture, which
 * may be what gets no answer, times out sooner.
 */
const QUIET_MS = 2 * 60_000;

const listeners = createListeners();
let isAnswerMissing = false;
/** Doubled while answers go on missing, because it may be the retries that get none. */
let pauseMs = FIRST_PAUSE_MS;
let pause = NO_WAIT;
let quiet = NO_WAIT;

export const onAnswersBack = listeners.subscribe;

export function noteLostAnswer(): void {
  isAnswerMissing = true;
}

export function noteAnswer(): void {
  if (!isAnswerMissing || isWaiting(pause)) return;
  isAnswerMissing = false;
  pauseMs = isWaiting(quiet) ? Math.min(LONGEST_PAUSE_MS, 2 * pauseMs) : FIRST_PAUSE_MS;
  pause = waitFor(pauseMs);
  quiet = waitFor(pauseMs + QUIET_MS);
  listeners.notify();
}

/**
 * One sync run for one signed-in account: the event stream reports changes, and passes update the
 * rows. Waits that the server imposed belong to the sign-in, so they outlive the run.
 */
import { ApiError, isAbortError, isUnanswered } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { msLeft, waitFor } from '#/base/wait';
import { nextRead } from '#/engine/reads/readMarks';
import { createReadSender } from '#/engine/reads/readSender';
import type { Engine } from '#/engine/types';
import { createRetryHolds } from '#/net/http/readPolicy';
import { createSyncLoop, type SyncLoop } from '#/net/stream/syncLoop';
import { paintFirst, showKept } from './firstPaint';
import { runPass } from './pass';
import { createRunState, holdFor, STREAM_OPENS_MS, type SyncRun } from './runState';
import { onStreamClosed, onStreamEvent } from './streamEvents';
import { type StreamLoop, startStreamLoop } from './streamLoop';

const FIRST_PASS_MS = 200;
const PASS_GAP_MS = 300;

/**
 * Shared by all runs, so a run that is started again under the same sign-in still keeps to the
 * wait that the server asked for.
 */
const retryHoldOf = createRetryHolds();

export interface RunHooks {
  onLive(): void;
  onOffline(offline: boolean): void;
}

export interface RunHandle {
  readonly run: SyncRun;
  kickPass(chatId?: ChatId): void;
  pause(): void;
  resume(): void;
  /** A chat was opened before the first pass has run. */
  showStoredEarly(): void;
  stop(): void;
}

/**
 * Returns how long to wait after a failed pass. In a live run the base is 6, 12 and 24 s, then 30
 * s from the fourth failure on, each times 0.75 to 1.25. Before the run is live it is a flat 15 s.
 * A longer wait imposed by the server wins.
 */
function failedDelay(run: SyncRun, error: unknown): number {
  const { retryHold, loop } = run;
  holdFor(run, error);
  const status = error instanceof ApiError ? error.status : 0;
  const jitter = 0.75 + 0.5 * Math.random();
  const backoff = run.live
    ? Math.min(30_000, 3000 * 2 ** Math.min(run.failures, 4)) * jitter
    : 15_000;
  const delay = Math.max(status === 401 ? 30_000 : backoff, msLeft(retryHold.wait));
  // A network error sets no such hold here, so the answer to another request can start the next
  // pass before the delay is over.
  if (status === 429 || status >= 500) loop.hold(delay);
  return delay;
}

/** Runs one pass and records its result. Returns the delay until the next one. */
async function passOnce(engine: Engine, run: SyncRun, stream: StreamLoop, hooks: RunHooks) {
  // The answers to this pass's own requests also reach `onAnswer`, and must not wake the loop.
  run.isAwaitingAnswer = false;
  try {
    const wasLive = run.live;
    const delay = await runPass(engine, run);
    if (delay === undefined || run.signal.aborted) return undefined;
    // Has to be checked before the count is reset below. After an ordinary pass the stream keeps
    // its back-off.
    if (run.failures > 0) stream.endBackoff();
    run.failures = 0;
    hooks.onOffline(false);
    if (!wasLive) hooks.onLive();
    return delay;
  } catch (error) {
    // An abort is no outage if the sign-in has ended. While the owner is still valid, it counts as
    // a failure like any other.
    if (run.signal.aborted || (isAbortError(error) && !run.owner.valid())) return undefined;
    run.failures += 1;
    // The next pass must ask the server, because its success counts as the end of the outage.
    engine.state.outdated.listChanged();
    run.isAwaitingAnswer = isUnanswered(error);
    // An `ApiError` means that the server did answer, and a single lost pass may be chance, so it
    // takes a second failure in a row.
    if (!(error instanceof ApiError) && run.failures >= 2) hooks.onOffline(true);
    return failedDelay(run, error);
  }
}

export function startRun(engine: Engine, hooks: RunHooks): RunHandle {
  const owner = engine.sendOwner();
  const retryHold = retryHoldOf(owner.signal);
  const stopping = new AbortController();
  const { signal } = stopping;
  // `run` and `stream` are declared further down, so no pass may start before this function has
  // set them: reading them earlier would throw.
  const loop: SyncLoop = createSyncLoop(() => passOnce(engine, run, stream, hooks), PASS_GAP_MS);
  const readSender = createReadSender({
    signal: AbortSignal.any([signal, owner.signal]),
    owns: owner.valid,
    hold: retryHold,
    onHold: () => loop.holdDuring(retryHold.wait),
    next: () => nextRead(engine, run),
  });
  const run = createRunState(engine, { owner, signal, retryHold, loop, readSender });

  function kickPass(chatId?: ChatId) {
    if (signal.aborted) return;
    if (chatId) run.changedIds.add(chatId);
    else engine.state.outdated.listChanged();
    loop.wake();
  }

  const offAnswer = engine.input.api.onAnswer(() => {
    if (!run.isAwaitingAnswer) return;
    // Cleared first, so that a burst of answers wakes the loop only once for each failed pass.
    run.isAwaitingAnswer = false;
    loop.wake();
  });
  run.firstPaint = paintFirst(engine, run);
  loop.holdDuring(retryHold.wait);
  loop.arm(FIRST_PASS_MS);
  const stream = startStreamLoop({
    api: engine.input.api,
    account: owner.signal,
    signal,
    paused: engine.state.paused,
    onEvent: (event) => onStreamEvent(engine, run, event),
    onClosed: () => onStreamClosed(engine, run),
  });

  return {
    run,
    kickPass,
    pause() {
      stream.pause();
      run.savedList.flush();
    },
    resume() {
      stream.resume();
      // Acknowledgements wait until this has passed, which gives the stream time to open again.
      // The list is marked as changed because no events came in during the pause.
      run.ackWait = waitFor(STREAM_OPENS_MS);
      engine.state.outdated.listChanged();
      loop.retryNow();
      engine.parts.texts.retryLeftSoon(signal);
    },
    showStoredEarly: () =>
      void showKept(engine, run).catch(() => {
        // The first pass shows the chat a moment later.
      }),
    stop() {
      // Must come before the abort: once the signal has fired, the stream loop no longer calls
      // `onClosed`, and the run would still count as streaming. If this wakes the loop,
      // `loop.stop` below ends it.
      onStreamClosed(engine, run);
      stopping.abort();
      offAnswer();
      loop.stop();
      readSender.stop();
      run.savedList.flush();
    },
  };
}

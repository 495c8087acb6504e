/**
 * One sync run for one signed-in account: the event stream reports changes, and passes update the
 * rows. Waits that the server imposed belong to the sign-in, so they outlive the run.
 */
import { ApiError, isAbortError } from '#/base/errors';
import { serverRetryAt } from '#/base/retry';
import { nextRead } from '#/engine/reads/readMarks';
import { createReadSender } from '#/engine/reads/readSender';
import { mapKeeping } from '#/engine/rows';
import { resendSoon } from '#/engine/sending/resendUnsent';
import type { Engine } from '#/engine/types';
import { createRetryHolds } from '#/net/http/readPolicy';
import { createSyncLoop } from '#/net/stream/syncLoop';
import type { StreamEvent } from '#/net/types';
import { paintFirst, showKept } from './firstPaint';
import { markRow } from './mergeChats';
import { runPass } from './pass';
import { createRunState, type SyncRun } from './runState';
import { startStreamLoop } from './streamLoop';

const FIRST_PASS_MS = 200;
const PASS_GAP_MS = 300;

const retryHoldOf = createRetryHolds();

export interface RunHooks {
  onLive(): void;
  onOffline(offline: boolean): void;
}

export interface RunHandle {
  readonly run: SyncRun;
  kickPass(): void;
  pause(): void;
  resume(): void;
  /** A chat was opened before the first pass has run. */
  showStoredEarly(): void;
  stop(): void;
}

function failedDelay(run: SyncRun, error: unknown): number {
  const { retryHold, loop } = run;
  retryHold.retryAt = Math.max(retryHold.retryAt, serverRetryAt(error));
  loop.holdUntil(retryHold.retryAt);
  const status = error instanceof ApiError ? error.status : 0;
  const jitter = 0.75 + 0.5 * Math.random();
  const backoff = run.live
    ? Math.min(30_000, 3000 * 2 ** Math.min(run.failures, 4)) * jitter
    : 15_000;
  const delay = Math.max(status === 401 ? 30_000 : backoff, retryHold.retryAt - Date.now());
  if (status === 429 || status >= 500) loop.hold(delay);
  return delay;
}

function showPresence(engine: Engine, user: string, on: boolean, at = Date.now()) {
  engine.input.setChats((rows) =>
    mapKeeping(rows, (row) => {
      const isTheirs = row.type === 'private' && row.live && row.memberIds.includes(user);
      if (!isTheirs || (on && row.online)) return row;
      return markRow(row, ({ online: _, lastSeenAt: __, ...rest }) =>
        on ? { ...rest, online: true } : { ...rest, lastSeenAt: at },
      );
    }),
  );
}

export function startRun(engine: Engine, hooks: RunHooks): RunHandle {
  const owner = engine.sendOwner();
  const retryHold = retryHoldOf(owner.signal);
  const stopping = new AbortController();
  const { signal } = stopping;
  const loop = createSyncLoop(pass, PASS_GAP_MS);
  const readSender = createReadSender({
    signal: AbortSignal.any([signal, owner.signal]),
    owns: owner.valid,
    hold: retryHold,
    onHold: () => loop.holdUntil(retryHold.retryAt),
    next: () => nextRead(engine, run),
  });
  const run = createRunState(engine, { owner, signal, retryHold, loop, readSender });

  function kickPass() {
    if (signal.aborted) return;
    run.needFull = true;
    loop.wake();
  }

  async function pass(): Promise<number | undefined> {
    try {
      const wasLive = run.live;
      const delay = await runPass(engine, run);
      if (delay === undefined || signal.aborted) return undefined;
      if (run.failures > 0) stream.endBackoff();
      // A pass that skipped publishing doesn't count as a success yet.
      if (run.publishPending) return delay;
      run.failures = 0;
      hooks.onOffline(false);
      if (!wasLive) hooks.onLive();
      return delay;
    } catch (error) {
      if (signal.aborted || (isAbortError(error) && !owner.valid())) return undefined;
      run.failures += 1;
      // The next pass must ask the server, because its success counts as the end of the outage.
      run.needFull = true;
      if (!(error instanceof ApiError) && run.failures >= 2) hooks.onOffline(true);
      return failedDelay(run, error);
    }
  }

  function setStreaming(on: boolean) {
    run.streaming = on;
    if (engine.input.streamingRef) engine.input.streamingRef.current = on;
  }

  function closeStream() {
    if (!run.streaming) return;
    setStreaming(false);
    engine.input.onStreamClosed?.();
  }

  function onSignal(event: 'ready' | 'ready_history' | 'sync') {
    if (event !== 'sync') {
      run.connections += 1;
      setStreaming(true);
      engine.input.onStreamReady?.(event === 'ready_history');
    }
    kickPass();
    engine.input.onSignal?.();
  }

  function onEvent(event: StreamEvent) {
    if (event === 'call_history') engine.input.onCallHistory?.();
    else if (typeof event === 'string') onSignal(event);
    else if (event.type === 'typing')
      engine.parts.typing.noteTyping(event.conv, event.user, event.on);
    else if (event.type === 'presence') showPresence(engine, event.user, event.on, event.at);
    else {
      run.changedIds.add(event.conv);
      loop.wake();
    }
  }

  run.firstPaint = paintFirst(engine, run).catch(() => {
    // A damaged saved list only delays the rows until the first pass.
  });
  loop.holdUntil(retryHold.retryAt);
  loop.arm(FIRST_PASS_MS);
  const stream = startStreamLoop({
    api: engine.input.api,
    account: owner.signal,
    signal,
    paused: engine.state.paused,
    onEvent,
    onClosed() {
      // The next pass was planned 25 seconds ahead, on the assumption that events would arrive.
      if (run.streaming && !engine.state.paused) loop.wake();
      closeStream();
    },
  });

  return {
    run,
    kickPass,
    pause: () => stream.pause(),
    resume() {
      stream.resume();
      run.needFull = true;
      loop.retryNow();
      resendSoon(engine, signal);
    },
    showStoredEarly: () =>
      void showKept(engine, run).catch(() => {
        // The first pass shows the chat a moment later.
      }),
    stop() {
      closeStream();
      stopping.abort();
      loop.stop();
      readSender.stop();
      run.savedList.finish();
    },
  };
}

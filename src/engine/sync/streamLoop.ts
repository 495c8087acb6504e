/**
 * Keeps the server's event stream open. A stream that ends is reopened, with a growing delay while
 * streams stay short-lived. The retry state belongs to the sign-in, so it outlives this loop.
 */
import { ApiError, isAbortError, isTransient } from '#/base/errors';
import { backoff, serverWait } from '#/base/retry';
import { longerWait, msLeft, NO_WAIT, waitFor } from '#/base/wait';
import { createHold } from '#/model/chats/hold';
import { type StreamRetryState, streamRetryPolicy } from '#/net/http/readPolicy';
import { StreamUnsupported } from '#/net/stream/eventStream';
import { createTicker, RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { ChatApi, StreamEvent } from '#/net/types';

const LONG_LIFE_MS = 30_000;
const REFUSED_MS = 10 * 60_000;
const OWN_ABORT_MS = 200;

interface Options {
  api: ChatApi;
  /** Fires when the sign-in ends. */
  account: AbortSignal;
  /** Fires when the run stops. */
  signal: AbortSignal;
  paused: boolean;
  onEvent(event: StreamEvent): void;
  /** A stream has ended, whether or not it was ever ready. */
  onClosed(): void;
}

export interface StreamLoop {
  /** Closes the stream and opens no other until `resume`. */
  pause(): void;
  resume(): void;
  /** The server is reachable again: reconnects now, unless the server asked for a wait. */
  endBackoff(): void;
}

const isRefused = (error: unknown) =>
  error instanceof ApiError && !isTransient(error) && error.status !== 408;

/** Runs one stream to its end. Returns the delay before the next one, or undefined for none. */
async function connect(
  { api, onEvent, onClosed }: Options,
  state: StreamRetryState,
  streamStop: AbortSignal,
  streamAbort: AbortSignal,
): Promise<number | undefined> {
  const signal = AbortSignal.any([streamStop, streamAbort]);
  const startedAt = Date.now();
  const isLongLived = () => Date.now() - startedAt > LONG_LIFE_MS;
  const forward = (event: StreamEvent) => {
    if (!signal.aborted) onEvent(event);
  };
  try {
    await api.stream(forward, signal);
    state.attempt = isLongLived() ? 0 : state.attempt + 1;
  } catch (error) {
    if (streamStop.aborted) return undefined;
    if (error instanceof StreamUnsupported) {
      state.stopped = true;
      return undefined;
    }
    if (isAbortError(error)) return streamAbort.aborted ? OWN_ABORT_MS : undefined;
    const imposed = longerWait(isRefused(error) ? waitFor(REFUSED_MS) : NO_WAIT, serverWait(error));
    state.serverWait = longerWait(state.serverWait, imposed);
    state.attempt = isLongLived() ? 1 : state.attempt + 1;
  } finally {
    if (!streamStop.aborted) onClosed();
  }
  return state.attempt === 0 ? 1000 + 1000 * Math.random() : backoff(state.attempt, 60_000);
}

/** A sleep that can be ended early. */
function createWakeableSleep() {
  const hold = createHold();
  const ticker = createTicker(hold.release);
  return {
    sleep(ms: number) {
      hold.hold();
      ticker.arm(ms);
      return hold.wait();
    },
    wake() {
      ticker.cancel();
      hold.release();
    },
  };
}

export function startStreamLoop(options: Options): StreamLoop {
  const streamStop = AbortSignal.any([options.signal, options.account]);
  const state = streamRetryPolicy(options.account);
  const { sleep, wake } = createWakeableSleep();
  const pauseHold = createHold();
  let streamAbort = new AbortController();
  if (options.paused) pauseHold.hold();
  streamStop.addEventListener('abort', pauseHold.release, { once: true });
  streamStop.addEventListener('abort', wake, { once: true });

  async function run() {
    while (!streamStop.aborted && !state.stopped) {
      const wait = Math.min(msLeft(state.wait), RETRY_TIMER_MAX);
      const waiting = wait > 0 ? sleep(wait) : pauseHold.wait();
      if (waiting) {
        await waiting;
        continue;
      }
      streamAbort = new AbortController();
      const delay = await connect(options, state, streamStop, streamAbort.signal);
      if (delay === undefined) return;
      state.wait = longerWait(state.serverWait, waitFor(delay));
    }
  }
  void run();

  return {
    pause() {
      pauseHold.hold();
      streamAbort.abort();
    },
    resume() {
      pauseHold.release();
      streamAbort.abort();
    },
    endBackoff() {
      Object.assign(state, { wait: state.serverWait, attempt: 0 });
      wake();
    },
  };
}

/**
 * Keeps the server's event stream open. A stream that ends is opened again, later and later while
 * streams stay short. What the server asked for outlives the loop: it belongs to the sign-in.
 */
import { ApiError, isAbortError, isTransient } from '#/base/errors';
import { backoff, serverRetryAt, sleep } from '#/base/retry';
import { createHold } from '#/model/chats/hold';
import { type StreamRetryState, streamRetryPolicy } from '#/net/http/readPolicy';
import { StreamUnsupported } from '#/net/stream/eventStream';
import { RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { ChatApi, StreamEvent } from '#/net/types';

const LONG_LIFE_MS = 30_000;
const REFUSED_MS = 10 * 60_000;
const OWN_ABORT_MS = 200;

interface Options {
  api: ChatApi;
  /** The sign-in. */
  account: AbortSignal;
  /** The run. */
  signal: AbortSignal;
  paused: boolean;
  onEvent(event: StreamEvent): void;
  /** A stream has ended, whether or not it was ever ready. */
  onClosed(): void;
}

export interface StreamLoop {
  /** Ends the stream and opens no other until `resume`. */
  pause(): void;
  resume(): void;
}

const isRefused = (error: unknown) =>
  error instanceof ApiError && !isTransient(error) && error.status !== 408;

export function startStreamLoop(options: Options): StreamLoop {
  const { api, account, signal, onEvent, onClosed } = options;
  const stop = AbortSignal.any([signal, account]);
  const state: StreamRetryState = streamRetryPolicy(account);
  let connection = new AbortController();
  const rest = createHold();
  if (options.paused) rest.hold();
  stop.addEventListener('abort', rest.release, { once: true });

  /** The wait before the next try; nothing when there must be none. */
  async function connectOnce(): Promise<number | undefined> {
    connection = new AbortController();
    const own = connection.signal;
    const startedAt = Date.now();
    const isLong = () => Date.now() - startedAt > LONG_LIFE_MS;
    const hear = (event: StreamEvent) => {
      if (!stop.aborted && !own.aborted) onEvent(event);
    };
    try {
      await api.stream(hear, AbortSignal.any([stop, own]));
      state.attempt = isLong() ? 0 : state.attempt + 1;
    } catch (error) {
      if (stop.aborted) return undefined;
      if (error instanceof StreamUnsupported) {
        state.stopped = true;
        return undefined;
      }
      if (isAbortError(error)) return own.aborted ? OWN_ABORT_MS : undefined;
      if (isRefused(error)) state.retryAt = Math.max(state.retryAt, Date.now() + REFUSED_MS);
      state.retryAt = Math.max(state.retryAt, serverRetryAt(error));
      state.attempt = isLong() ? 1 : state.attempt + 1;
    } finally {
      if (!stop.aborted) onClosed();
    }
    return state.attempt === 0 ? 1000 + 1000 * Math.random() : backoff(state.attempt, 60_000);
  }

  async function run() {
    while (!stop.aborted && !state.stopped) {
      if (Date.now() < state.heldAt) state.retryAt = 0;
      const wait = state.retryAt - Date.now();
      const resumed = rest.wait();
      if (wait > 0) await sleep(Math.min(wait, RETRY_TIMER_MAX), stop);
      else if (resumed) await resumed;
      else {
        const delay = await connectOnce();
        if (delay === undefined) return;
        state.heldAt = Date.now();
        state.retryAt = Math.max(state.retryAt, state.heldAt + delay);
      }
    }
  }

  // Only a sleep that the stop has ended can fail here.
  void run().catch(() => {});

  return {
    pause() {
      rest.hold();
      connection.abort();
    },
    resume() {
      rest.release();
      connection.abort();
    },
  };
}

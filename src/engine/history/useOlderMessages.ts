/**
 * Loads older history while the user is near the oldest message and the app is in the foreground.
 * Failures are retried with a back-off; after four retries the user has to ask again.
 */
import { useEffect, useRef, useState } from 'react';
import { isTransient } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { deliveryRetryDelay, rateLimitMs } from '#/base/retry';
import { createStore, useStore } from '#/base/store';
import { longerWait, msLeft, NO_WAIT, type Wait, waitFor } from '#/base/wait';
import { createSyncLoop } from '#/net/stream/syncLoop';

const FIRST_LOAD_MS = 600;
/** Between pages, while they succeed and the user stays near the oldest message. */
const NEXT_PAGE_MS = 300;
/** After a failure. */
const RETRY_MS = 4000;
const RETRIES = 4;

export interface OlderMessagesOptions {
  chatId: ChatId;
  /** The chat says that older history exists. */
  available: boolean;
  /** Changes whenever the loaded history does. */
  revision: number;
  /** True when more may follow; missing when the chat can't page. */
  load?(signal: AbortSignal): Promise<boolean>;
  nearOldest(): boolean;
  visible(): boolean;
  foreground: boolean;
}

interface Status {
  /** Also between two pages, and while a retry waits. */
  loading: boolean;
  needsRetry: boolean;
}

/** Constants, so that setting the same status again notifies nobody. */
const IDLE: Status = { loading: false, needsRetry: false };
const LOADING: Status = { loading: true, needsRetry: false };
const NEEDS_RETRY: Status = { loading: false, needsRetry: true };

interface Cooldown {
  wait: Wait;
}

function extendCooldown(cooldown: Cooldown, error: unknown, delay = 0) {
  const wait = waitFor(Math.max(RETRY_MS, delay, rateLimitMs(error)));
  cooldown.wait = longerWait(cooldown.wait, wait);
}

/** The caller owns the cool-down, so that it outlives the restart after `retry`. */
export function createOlderLoader(latest: () => OlderMessagesOptions, cooldown: Cooldown) {
  const status = createStore(IDLE);
  const stopping = new AbortController();
  let failures = 0;
  /** The revision at which the last load found nothing more. */
  let exhaustedAt: number | undefined;

  function onFailure(error: unknown): number | undefined {
    const delay = deliveryRetryDelay(error, failures);
    if (isTransient(error)) extendCooldown(cooldown, error, delay);
    if (delay === undefined || failures >= RETRIES) {
      status.set(isTransient(error) ? NEEDS_RETRY : IDLE);
      loop.stop();
      return undefined;
    }
    failures += 1;
    const wait = Math.max(RETRY_MS, delay);
    loop.hold(wait);
    return wait;
  }

  async function step(): Promise<number | undefined> {
    const { available, revision, load, nearOldest, visible } = latest();
    const isWanted = available && load && revision !== exhaustedAt && nearOldest() && visible();
    status.set(isWanted ? LOADING : IDLE);
    if (stopping.signal.aborted || !isWanted) return undefined;
    const wait = msLeft(cooldown.wait);
    if (wait > 0) return wait;
    try {
      const hasMore = await load(stopping.signal);
      failures = 0;
      if (hasMore) return NEXT_PAGE_MS;
      exhaustedAt = latest().revision;
      status.set(IDLE);
      return undefined;
    } catch (error) {
      return stopping.signal.aborted ? undefined : onFailure(error);
    }
  }

  const loop = createSyncLoop(step, NEXT_PAGE_MS);
  // Without the hold, the wake-ups that come with the first render would start a load at once.
  loop.hold(FIRST_LOAD_MS);
  loop.arm(FIRST_LOAD_MS);
  return {
    status,
    wake: () => loop.wake(),
    stop() {
      stopping.abort();
      loop.stop();
    },
  };
}

const idle = { status: createStore(IDLE), wake() {}, stop() {} };

export function useOlderMessages(options: OlderMessagesOptions) {
  const { chatId, available, revision, foreground } = options;
  const canLoad = options.load !== undefined;
  const latest = useRef(options);
  latest.current = options;
  const cooldown = useRef<Cooldown>({ wait: NO_WAIT });
  const [attempt, setAttempt] = useState(0);
  const [loader, setLoader] = useState<ReturnType<typeof createOlderLoader>>(idle);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new chat gets a new cool-down.
  useEffect(() => {
    cooldown.current = { wait: NO_WAIT };
  }, [chatId, canLoad]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry starts the loader again.
  useEffect(() => {
    if (!canLoad) return;
    const started = createOlderLoader(() => latest.current, cooldown.current);
    setLoader(started);
    return () => {
      started.stop();
      setLoader(idle);
    };
  }, [chatId, canLoad, attempt]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: any of these may allow a load.
  useEffect(() => loader.wake(), [loader, available, revision, foreground]);

  const { loading, needsRetry } = useStore(loader.status);
  return {
    loading,
    needsRetry,
    loadOlder: loader.wake,
    retry: () => needsRetry && setAttempt((count) => count + 1),
  };
}

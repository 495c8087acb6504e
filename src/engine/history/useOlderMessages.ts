/**
 * Loads older history while the user is near the oldest message, the app is in front and more may
 * follow. After failures it waits, and at last leaves the next try to the user.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { ApiError, isTransient } from '#/base/errors';
import { createListeners } from '#/base/listeners';
import { deliveryRetryDelay } from '#/base/retry';
import { createSyncLoop } from '#/net/stream/syncLoop';

const FIRST_LOOK_MS = 600;
const STEP_MS = 4000;
const RETRIES = 4;

export interface OlderMessagesOptions {
  chatId: string;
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

interface Shown {
  loading: boolean;
  needsRetry: boolean;
}

const QUIET: Shown = { loading: false, needsRetry: false };

/** The cool-down is the caller's: it outlives a restart after `retry`. */
export function createOlderLoader(latest: () => OlderMessagesOptions, cooldown: { until: number }) {
  const listeners = createListeners();
  const stopping = new AbortController();
  let shown = QUIET;
  let failures = 0;
  let emptyAt: number | undefined;

  function show(next: Shown) {
    if (next.loading === shown.loading && next.needsRetry === shown.needsRetry) return;
    shown = next;
    listeners.notify();
  }

  function failed(error: unknown): number | undefined {
    const delay = deliveryRetryDelay(error, failures);
    const isLimited = error instanceof ApiError && error.status === 429;
    const asked = isLimited ? (error.retryAfter ?? 5) * 1000 : 0;
    if (isTransient(error)) {
      const wait = Math.max(STEP_MS, delay ?? 0, asked);
      cooldown.until = Math.max(cooldown.until, Date.now() + wait);
    }
    if (delay !== undefined && failures < RETRIES) {
      failures += 1;
      show(QUIET);
      const wait = Math.max(STEP_MS, delay);
      loop.hold(wait);
      return wait;
    }
    show({ loading: false, needsRetry: isTransient(error) });
    loop.stop();
    return undefined;
  }

  async function step(): Promise<number | undefined> {
    const { available, revision, load, nearOldest, visible } = latest();
    const isWanted = available && load && revision !== emptyAt && nearOldest() && visible();
    if (stopping.signal.aborted || !isWanted) return undefined;
    const wait = cooldown.until - Date.now();
    if (wait > 0) return wait;
    if (failures === 0) show({ loading: true, needsRetry: false });
    try {
      const hasMore = await load(stopping.signal);
      failures = 0;
      if (!hasMore) emptyAt = latest().revision;
      show(QUIET);
      return hasMore ? STEP_MS : undefined;
    } catch (error) {
      return stopping.signal.aborted ? undefined : failed(error);
    }
  }

  const loop = createSyncLoop(step, STEP_MS);
  loop.arm(FIRST_LOOK_MS);
  return {
    subscribe: listeners.subscribe,
    snapshot: () => shown,
    look: () => loop.wake(),
    stop() {
      stopping.abort();
      loop.stop();
    },
  };
}

const idle = { subscribe: () => () => {}, snapshot: () => QUIET, look() {}, stop() {} };

export function useOlderMessages(options: OlderMessagesOptions) {
  const { chatId, available, revision, foreground } = options;
  const canLoad = options.load !== undefined;
  const latest = useRef(options);
  latest.current = options;
  const cooldown = useRef({ until: 0 });
  const [attempt, setAttempt] = useState(0);
  const [loader, setLoader] = useState<ReturnType<typeof createOlderLoader>>(idle);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat starts anew.
  useEffect(() => {
    cooldown.current = { until: 0 };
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: any of these may make a look worth it.
  useEffect(() => loader.look(), [loader, available, revision, foreground]);

  const { loading, needsRetry } = useSyncExternalStore(loader.subscribe, loader.snapshot);
  return {
    loading,
    needsRetry,
    loadOlder: loader.look,
    retry: () => needsRetry && setAttempt((count) => count + 1),
  };
}

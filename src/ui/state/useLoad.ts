/** Loads a value for a screen. Only the newest request counts, and a reload keeps the old value. */
import { type DependencyList, useEffect, useMemo } from 'react';
import { createStore, useStore } from '#/base/store';

interface LoadState<V> {
  /** Undefined until the first success. */
  value?: V;
  loading: boolean;
  failed: boolean;
  error?: unknown;
}

export interface Load<V> extends LoadState<V> {
  /** Never rejects. */
  reload(): Promise<void>;
  /** Replaces the value, for example with the answer to a change, and drops a load in progress. */
  set(value: V): void;
  /**
   * Reads a newer value in the background. A failure shows nothing, and an answer is dropped when
   * `reload` or `set` was called meanwhile.
   */
  refreshQuietly(next: (value: V | undefined) => Promise<V>): Promise<void>;
}

type Fetch<V> = (signal: AbortSignal) => Promise<V>;

export function createLoad<V>(fetchValue: Fetch<V> | undefined) {
  const state = createStore<LoadState<V>>({ loading: !!fetchValue, failed: false });
  let running: AbortController | undefined;
  const stop = () => running?.abort();

  function set(value: V) {
    stop();
    state.set({ value, loading: false, failed: false });
  }

  async function reload() {
    if (!fetchValue) return;
    stop();
    running = new AbortController();
    const { signal } = running;
    const { value } = state.get();
    state.set({ value, loading: true, failed: false });
    try {
      const loaded = await fetchValue(signal);
      if (!signal.aborted) set(loaded);
    } catch (error) {
      if (!signal.aborted) state.set({ value, loading: false, failed: true, error });
    }
  }

  async function refreshQuietly(next: (value: V | undefined) => Promise<V>) {
    if (state.get().loading) return;
    stop();
    running = new AbortController();
    const { signal } = running;
    try {
      const value = await next(state.get().value);
      if (!signal.aborted) set(value);
    } catch {
      // The current value stays, and the caller asks again later.
    }
  }

  return { state, reload, set, refreshQuietly, stop };
}

/** Starts from nothing whenever `deps` change. Without `fetchValue` it waits, as for a closed sheet. */
export function useLoad<V>(fetchValue: Fetch<V> | undefined, deps: DependencyList): Load<V> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names the dependencies.
  const { state, reload, set, refreshQuietly, stop } = useMemo(
    () => createLoad(fetchValue),
    [!fetchValue, ...deps],
  );
  useEffect(() => {
    void reload();
    return stop;
  }, [reload, stop]);
  return { ...useStore(state), reload, set, refreshQuietly };
}

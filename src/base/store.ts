/**
 * The app's one observable value: logic writes it, screens subscribe to it.
 * The value is replaced, never changed in place, and setting the same value notifies nobody.
 */
import { useSyncExternalStore } from 'react';
import { createListeners, type Off } from './listeners';

export interface Store<V> {
  get(): V;
  set(value: V): void;
  change(next: (value: V) => V): void;
  subscribe(listener: () => void): Off;
}

export function createStore<V>(initial: V): Store<V> {
  let value = initial;
  const { subscribe, notify } = createListeners();
  function set(next: V) {
    if (Object.is(next, value)) return;
    value = next;
    notify();
  }
  return { get: () => value, set, change: (next) => set(next(value)), subscribe };
}

export const patch = <V extends object>(store: Store<V>, part: Partial<V>): void =>
  store.change((value) => ({ ...value, ...part }));

export const useStore = <V>(store: Store<V>): V =>
  useSyncExternalStore(store.subscribe, store.get, store.get);

/** Batches calls: the step runs once, in a microtask, however often it was requested before then. */
export function afterChanges(step: () => void): () => void {
  let isAsked = false;
  return () => {
    if (isAsked) return;
    isAsked = true;
    queueMicrotask(() => {
      isAsked = false;
      step();
    });
  };
}

/** Runs `start` for each key and stops it when the key changes. Nothing runs without a key. */
export function whileKey<V, Key>(
  store: Store<V>,
  keyOf: (value: V) => Key | undefined,
  start: (key: Key) => Off,
): Off {
  let key: Key | undefined;
  let stop: Off | undefined;
  function follow(next = keyOf(store.get())) {
    if (next === key) return;
    stop?.();
    key = next;
    stop = next === undefined ? undefined : start(next);
  }
  follow();
  const off = store.subscribe(() => follow());
  return () => {
    off();
    stop?.();
  };
}

/** Renders again only when the selected part changes. `select` must not build a new object. */
export function useStorePart<V, P>(store: Store<V>, select: (value: V) => P): P {
  const part = () => select(store.get());
  return useSyncExternalStore(store.subscribe, part, part);
}

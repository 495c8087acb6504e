/** A value that the shell owns and screens follow: replaced, never changed in place. */
import { useRef, useSyncExternalStore } from 'react';
import { createListeners, type Off } from '../base/listeners';
import { usePaneShown } from '../ui/TabPane';

export interface Held<V> {
  get(): V;
  set(value: V): void;
  /** Tells nobody when the value stays the same. */
  change(next: (value: V) => V): void;
  subscribe(listener: () => void): Off;
}

export function createHeld<V>(initial: V): Held<V> {
  let value = initial;
  const { subscribe, tell } = createListeners();
  function set(next: V) {
    if (Object.is(next, value)) return;
    value = next;
    tell();
  }
  return { get: () => value, set, change: (next) => set(next(value)), subscribe };
}

export const patch = <V extends object>(held: Held<V>, part: Partial<V>): void =>
  held.change((value) => ({ ...value, ...part }));

export const useHeld = <V>(held: Held<V>): V =>
  useSyncExternalStore(held.subscribe, held.get, held.get);

/** Runs a step once for all changes of the same moment, and never inside the one that asked. */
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

/** Keeps a duty running for as long as the key stays the same; without a key there is none. */
export function whileKey<V>(
  held: Held<V>,
  keyOf: (value: V) => string | undefined,
  start: (key: string) => Off,
): Off {
  let key: string | undefined;
  let stop: Off | undefined;
  function follow(next = keyOf(held.get())) {
    if (next === key) return;
    stop?.();
    key = next;
    stop = next === undefined ? undefined : start(next);
  }
  follow();
  const off = held.subscribe(() => follow());
  return () => {
    off();
    stop?.();
  };
}

/** A part of the value, which must be the same object until it changes. */
export function useHeldPart<V, P>(held: Held<V>, select: (value: V) => P): P {
  const part = () => select(held.get());
  return useSyncExternalStore(held.subscribe, part, part);
}

/** Stands still while the caller's pane is hidden; then shows the newest. */
export function useHeldInPane<V>(held: Held<V>): V {
  const isShown = usePaneShown();
  const seen = useRef(held.get());
  const newest = () => {
    if (isShown) seen.current = held.get();
    return seen.current;
  };
  return useSyncExternalStore(held.subscribe, newest, newest);
}

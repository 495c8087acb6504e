/**
 * A small choice of the user that screens follow. It holds in memory at once; storage is written
 * behind it, and a failed write is dropped: the next start then shows the older choice.
 */
import { useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';
import { createKeyedSerial } from '#/base/serial';
import { secureStore } from '#/platform/secureStore';

const READ_LIMIT_MS = 3000;

export interface Preference<V> {
  get(): V;
  /** The value found at start, before any screen exists. */
  start(value: V): void;
  set(value: V): void;
  use(): V;
}

export function createPreference<V>(initial: V): Preference<V> {
  let value = initial;
  const { subscribe, notify } = createListeners();
  const get = () => value;
  return {
    get,
    start(next) {
      value = next;
    },
    set(next) {
      value = next;
      notify();
    },
    use: () => useSyncExternalStore(subscribe, get, get),
  };
}

/** The stored text, or null when there is none, it cannot be read or the store takes too long. */
export function readStored(name: string): Promise<string | null> {
  return new Promise((resolve) => {
    const limit = setTimeout(() => resolve(null), READ_LIMIT_MS);
    const settle = (text: string | null) => {
      clearTimeout(limit);
      resolve(text);
    };
    secureStore.get(name).then(settle, () => settle(null));
  });
}

const inTurn = createKeyedSerial();

/** In turn, or a quick second choice could land before the first. */
export function writeStored(name: string, text: string): void {
  inTurn(name, () => secureStore.set(name, text)).catch(() => {});
}

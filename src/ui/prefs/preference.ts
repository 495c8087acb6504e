/**
 * A user preference that screens observe. A change takes effect in memory at once and is written
 * to storage afterwards.
 */

import { failAfter } from '#/base/failAfter';
import { createKeyedSerial } from '#/base/serial';
import { createStore, useStore } from '#/base/store';
import { secureStore } from '#/platform/secureStore';

const READ_LIMIT_MS = 3000;

export interface Preference<V> {
  get(): V;
  set(value: V): void;
  use(): V;
}

export function createPreference<V>(initial: V): Preference<V> {
  const store = createStore(initial);
  return { get: store.get, set: store.set, use: () => useStore(store) };
}

/** The stored text, or null when there is none, it cannot be read or the store takes too long. */
export const readStored = (name: string): Promise<string | null> =>
  failAfter(secureStore.get(name), READ_LIMIT_MS, 'secure store did not answer').catch(() => null);

const inTurn = createKeyedSerial();

/** Writes are queued, so that a quick second choice can't be overwritten by the first. */
export function writeStored(name: string, text: string): void {
  inTurn(name, () => secureStore.set(name, text)).catch((error) => {
    // The choice still holds in memory; the next start shows the older one.
    console.warn('a preference could not be stored', error);
  });
}

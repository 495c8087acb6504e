/**
 * A set of listeners. `subscribe` returns the unsubscribe function, which is safe to call during
 * `notify`.
 */
export type Off = () => void;

export function createListeners<A extends unknown[] = []>() {
  const listeners = new Set<(...args: A) => void>();
  return {
    subscribe(listener: (...args: A) => void): Off {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    notify(...args: A) {
      for (const listener of [...listeners]) listener(...args);
    },
  };
}

export type Listeners = ReturnType<typeof createListeners<[]>>;

/** One undo for several. */
export const offAll =
  (...offs: (Off | undefined)[]): Off =>
  () => {
    for (const off of offs) off?.();
  };

/**
 * Runs async tasks one at a time, so that read-modify-write steps on the same data don't overlap. A
 * failed task rejects for its own caller and doesn't stop the queue.
 */
export type Serial = <T>(work: () => Promise<T> | T) => Promise<T>;

export function createSerial(): Serial {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    // The caller gets the failure through `result`; the queue itself carries on.
    last = result.catch(() => {});
    return result;
  };
}

/** One queue per key. A key's queue is dropped once it is empty. */
export function createKeyedSerial() {
  const chains = new Map<string, Promise<unknown>>();
  return <T>(key: string, work: () => Promise<T> | T): Promise<T> => {
    const result = (chains.get(key) ?? Promise.resolve()).then(work);
    // The caller gets the failure through `result`; the queue itself carries on.
    const settled = result
      .catch(() => {})
      .then(() => {
        if (chains.get(key) === settled) chains.delete(key);
      });
    chains.set(key, settled);
    return result;
  };
}

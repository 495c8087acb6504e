/**
 * Work that must take turns: every read-modify-write of one store, queue or conversation is
 * chained behind the previous one. A failure ends only the work that failed, not the chain.
 */
export type Serial = <T>(work: () => Promise<T> | T) => Promise<T>;

export function createSerial(): Serial {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}

/** One chain for every key; a key's chain is forgotten once nothing waits on it. */
export function createKeyedSerial() {
  const chains = new Map<string, Promise<unknown>>();
  return <T>(key: string, work: () => Promise<T> | T): Promise<T> => {
    const result = (chains.get(key) ?? Promise.resolve()).then(work);
    const settled = result
      .catch(() => {})
      .then(() => {
        if (chains.get(key) === settled) chains.delete(key);
      });
    chains.set(key, settled);
    return result;
  };
}

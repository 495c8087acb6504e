/** A promise that a test settles by hand. Node 20 has no `Promise.withResolvers`. */
export function deferred<V = void>() {
  let resolve!: (value: V) => void;
  let reject!: (error?: unknown) => void;
  const promise = new Promise<V>((...settle) => {
    [resolve, reject] = settle;
  });
  return { promise, resolve, reject };
}

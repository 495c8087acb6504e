/** A gate that background work waits on while syncing is paused. `release` resumes all waiters. */
export interface Hold {
  hold(): void;
  release(): void;
  /** Returns undefined when there is nothing to wait for. */
  wait(): Promise<void> | undefined;
}

export function createHold(): Hold {
  let pending: { promise: Promise<void>; resolve: () => void } | undefined;
  return {
    hold() {
      if (pending) return;
      let resolve = () => {};
      const promise = new Promise<void>((done) => {
        resolve = done;
      });
      pending = { promise, resolve };
    },
    release() {
      pending?.resolve();
      pending = undefined;
    },
    wait: () => pending?.promise,
  };
}

/** The files of an album upload in parallel, but take turns to post in their original order. */
export interface SendTurn {
  /** Settles when the turn before has ended. */
  ready: Promise<void>;
  /** Ends this turn. Calling it again has no effect. */
  done(): void;
}

/** Takes the next turn in the album with this key. */
export type SendOrder = (key: string) => SendTurn;

export function createSendOrder(): SendOrder {
  const tails = new Map<string, Promise<void>>();
  return (key) => {
    const ready = tails.get(key) ?? Promise.resolve();
    let done = () => {};
    const ended = new Promise<void>((resolve) => {
      done = resolve;
    });
    const tail = ready.then(() => ended);
    tails.set(key, tail);
    void tail.then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
    return { ready, done };
  };
}

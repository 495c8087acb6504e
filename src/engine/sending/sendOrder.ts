/** Turns: the files of one album upload side by side, but are posted in the order they were given. */
export interface SendTurn {
  /** Settles when the turn before has ended. */
  ready: Promise<void>;
  /** Ends this turn; more than once does no harm. */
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

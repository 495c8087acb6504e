/** An event that happens once. Those who ask for it later learn of it all the same. */
export interface Signal {
  readonly fired: Promise<void>;
  /** Calling it again has no effect. */
  fire(): void;
}

export function createSignal(): Signal {
  let fire = () => {};
  const fired = new Promise<void>((resolve) => {
    fire = resolve;
  });
  return { fired, fire };
}

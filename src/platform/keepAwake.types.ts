/** Keeps the screen on until the returned function is called. A refusal is ignored. */
export type KeepAwake = (tag: string) => () => void;

/** Speaks a text through the screen reader; silent when none runs. */
export type Announce = (text: string) => void;

/** Keyboard navigation exists only in the browser. */
export const cellRow: object = {};

export const cellKeys = (_onEnter: (() => void) | undefined): object => ({});

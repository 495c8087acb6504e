/** Keyboard navigation exists only in the browser. */
export const cellRow = (_isMirrored: boolean): object => ({});

export const cellKeys = (_onEnter: (() => void) | undefined): object => ({});

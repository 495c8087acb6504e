/** The phone steps through accessibility actions instead. */
export const arrowKeys = (_onStep: (step: 1 | -1) => void): object => ({});

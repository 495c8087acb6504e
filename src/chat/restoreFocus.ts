/** Only a browser loses the keyboard focus when the focused control disappears. */
export const focusFallback: object = {};

export function restoreFocus(): void {}

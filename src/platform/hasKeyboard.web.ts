/** Whether a field may take the focus by itself: where there is a mouse, there are keys. */
export const hasKeyboard = (): boolean =>
  globalThis.matchMedia?.('(hover: hover) and (pointer: fine)').matches ?? false;

/** Whether a field may take the focus by itself. A mouse suggests a hardware keyboard. */
export const hasKeyboard = (): boolean =>
  globalThis.matchMedia?.('(hover: hover) and (pointer: fine)').matches ?? false;

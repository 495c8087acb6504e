/** The phone's focus is left to the system. */
export function leadFocusInto(_pane: unknown): void {}

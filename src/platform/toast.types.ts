/** A short notice that goes away by itself; screen readers speak it. */
export type Toast = (text: string, length: 'short' | 'long') => void;

/** Removes the toast on screen. Null where a toast can't be taken back. */
export type HideToast = (() => void) | null;

/** A short notice that goes away by itself; screen readers speak it. */
export type Toast = (text: string, length: 'short' | 'long') => void;

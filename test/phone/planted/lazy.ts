/**
 * Supplies the text that the planted app shows after importing this module on the press of a
 * button.
 */
export const greeting = 'Loaded on first use';

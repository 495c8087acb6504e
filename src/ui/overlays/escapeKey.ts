/** What the Escape key closes in a text field. Phones have no such key. */
export const escapeKey = (_close: () => boolean): object => ({});

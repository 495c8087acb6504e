/** Keyboard navigation in the message list. On the phone the system provides it. */
export const messageRow: object = {};

export const bubbleKeys = (_onMenu: (() => void) | undefined): object => ({});

export const listKeys: object = {};

/** How a keyboard moves through the messages. On the phone the system does that by itself. */
export const messageRow: object = {};

export const bubbleKeys = (_onMenu: (() => void) | undefined): object => ({});

export const listKeys: object = {};

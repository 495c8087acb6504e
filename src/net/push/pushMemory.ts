/** What this phone remembers of push: the token that the server has, and what may be shown. */
import type { UserId } from '#/base/ids';
import { parseRecord } from '#/base/json';
import { scoped } from '#/base/serverList';
import type { PushToken } from '#/platform/notifications.types';
import { secureStore } from '#/platform/secureStore';

/** What notifications may show of a message. */
export interface NotificationDisplay {
  sender: boolean;
  content: boolean;
}

const REGISTRATION = 'qm-push-token';
/** These two settings apply to all servers. */
const DISPLAY = 'qm-notif-show';
const ROTATE = 'qm-push-rotate';

/** Older versions stored only the token, which was always a relay token. */
export function parseRegistration(text: string | null): PushToken | null {
  if (!text) return null;
  const { kind, token } = parseRecord(text) ?? {};
  const isKnown = (kind === 'fcm' || kind === 'expo') && typeof token === 'string';
  return isKnown ? { kind, token } : { kind: 'expo', token: text };
}

export const registration = {
  read: async () => parseRegistration(await secureStore.get(scoped(REGISTRATION))),
  write: (token: PushToken) => secureStore.set(scoped(REGISTRATION), JSON.stringify(token)),
  // A leftover record only causes one redundant unregister request later.
  forget: () => secureStore.delete(scoped(REGISTRATION)).catch(() => {}),
};

export async function notifShow(): Promise<NotificationDisplay> {
  // An unreadable setting counts as not set.
  const stored = await secureStore.get(DISPLAY).catch(() => null);
  const { sender, content } = parseRecord(stored) ?? {};
  return { sender: sender === true, content: content === true };
}

export const rememberDisplay = (display: NotificationDisplay) =>
  secureStore.set(DISPLAY, JSON.stringify(display));

const AT_ONCE = '1';
/** Users of different servers may have the same id. */
const ownerOf = (userId: UserId) => `user ${scoped(userId)}`;

/**
 * When the phone's push token must be deleted: when the user it was registered for isn't signed in
 * any more, or at once. This is stored before a server gets the token, so that no way in which a
 * sign-in can end, not even with the app closed, leaves the token registered.
 */
export const tokenDeletion = {
  async isDue(userId: UserId | null | undefined): Promise<boolean> {
    const mark = await secureStore.get(ROTATE);
    if (mark === null || mark === AT_ONCE) return mark !== null;
    return userId !== undefined && (userId === null || mark !== ownerOf(userId));
  },
  whenSignedOut: (userId: UserId) => secureStore.set(ROTATE, ownerOf(userId)),
  // The mark only enables a retry, so the token is deleted even if the mark can't be saved.
  demand: () => secureStore.set(ROTATE, AT_ONCE).catch(() => {}),
  clear: () => secureStore.delete(ROTATE),
};

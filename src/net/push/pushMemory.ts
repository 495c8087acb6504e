/** What this phone remembers of push: the token that the server has, and what may be shown. */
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

/** Set while the phone's push token still has to be deleted. It survives restarts. */
export const pendingTokenDeletion = {
  isSet: async () => (await secureStore.get(ROTATE)) === '1',
  // The mark only enables a retry, so the token is deleted even if the mark can't be saved.
  set: () => secureStore.set(ROTATE, '1').catch(() => {}),
  clear: () => secureStore.delete(ROTATE),
};

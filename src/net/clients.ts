/**
 * The app's sign-in, calls and chat clients for the active server. They are created once at start,
 * because switching servers restarts the app.
 */
import { createListeners } from '#/base/listeners';
import { API_URL, SCOPE, scoped } from '#/base/serverList';
import { appLife } from '#/platform/appLife';
import { device } from '#/platform/device';
import { http } from '#/platform/http';
import { notifications } from '#/platform/notifications';
import { secureStore } from '#/platform/secureStore';
import { createCallsApi } from './api/callsApi';
import { createChatApi } from './api/chatApi';
import { createAuthClient } from './auth/authClient';
import { createDeviceId } from './auth/deviceId';
import { androidDeviceLabel } from './auth/deviceLabel';
import { readOrFail, rememberPrefOf, sessionStore } from './auth/sessionStore';
import { within } from './http/within';
import { createMediaCache } from './media/mediaCache';
import { mobileMediaCacheStore } from './media/mediaCacheStore';
import { createNotificationTaps } from './push/notificationTaps';
import { createPushApi } from './push/pushApi';
import { createPushRegistration } from './push/pushRegistration';

function deviceLabel(): string {
  try {
    return androidDeviceLabel({ ...device, deviceName: device.name });
  } catch {
    // The label is only a name in the list of devices, and must not stop a sign-in.
    return 'Android';
  }
}

export const rememberPref = rememberPrefOf(SCOPE);

export const auth = createAuthClient({
  baseUrl: API_URL,
  store: sessionStore(SCOPE),
  deviceLabel,
});

const account = {
  baseUrl: API_URL,
  getAccessToken: auth.getAccessToken,
  session: auth.session,
  answers: createListeners(),
};

export const callsApi = createCallsApi(account);

export const deviceId = createDeviceId({
  get: () => readOrFail(secureStore.get(scoped('qm-device'))),
  // Every request waits for the id, which is usable without being saved.
  set: (id) => within(() => secureStore.set(scoped('qm-device'), id)),
});

export const chatApi = createChatApi({
  ...account,
  deviceId,
  upload: http.upload,
  onUnauthorized: () => void auth.recheck(),
});
chatApi.setMediaCache(createMediaCache(mobileMediaCacheStore));

let ringChannel: ((name: string) => Promise<boolean>) | undefined;

/** Lets the calls feature supply the function that creates the notification channel for ringing. */
export function setRingChannel(ensure: (name: string) => Promise<boolean>): void {
  ringChannel = ensure;
}

export const push = createPushRegistration({
  notifications,
  isPhysical: device.isPhysical,
  appLife,
  session: auth.session,
  api: createPushApi(account),
  ensureRingChannel: async (name) => (await ringChannel?.(name)) ?? false,
});

export const { onPushTap, clearDelivered } = createNotificationTaps(notifications);

/** Shown while nobody is signed in, and in the demo. */
export const defaultProfile = { name: 'Rani Prameswari', username: 'rani', hue: 250 };

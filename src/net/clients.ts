/**
 * The app's one sign-in client, calls client and chat client, all for the active server. Made when
 * the process starts and never again: another server means another start.
 */
import { API_URL, SCOPE, scoped } from '../base/serverList';
import { appLife } from '../platform/appLife';
import { device } from '../platform/device';
import { http } from '../platform/http';
import { notifications } from '../platform/notifications';
import { secureStore } from '../platform/secureStore';
import { createAuthClient } from './authClient';
import { createCallsApi } from './callsApi';
import { createChatApi } from './chatApi';
import { createDeviceId } from './deviceId';
import { androidDeviceLabel } from './deviceLabel';
import { createMediaCache } from './mediaCache';
import { mobileMediaCacheStore } from './mediaCacheStore';
import { createNotificationTaps } from './notificationTaps';
import { createPushApi } from './pushApi';
import { createPushRegistration } from './pushRegistration';
import { readOrFail, rememberPrefOf, sessionStore } from './sessionStore';

function deviceLabel(): string {
  try {
    return androidDeviceLabel({ ...device, deviceName: device.name });
  } catch {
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
};

export const callsApi = createCallsApi(account);

export const deviceId = createDeviceId({
  get: () => readOrFail(secureStore.get(scoped('qm-device'))),
  set: (id) => secureStore.set(scoped('qm-device'), id),
});

export const chatApi = createChatApi({
  ...account,
  deviceId,
  upload: http.upload,
  onUnauthorized: () => void auth.recheck(),
});
chatApi.setMediaCache(createMediaCache(mobileMediaCacheStore));

let ringChannel: ((name: string) => Promise<boolean>) | undefined;

/** The calls' own module makes the channel that rings, where the phone has one. */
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

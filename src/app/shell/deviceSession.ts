/** Session and account with the clients and stores of this device. */
import { apiDirectory } from '#/crypto/directory';
import { E2EE } from '#/crypto/E2EE';
import { auth, callsApi, chatApi, defaultProfile, deviceId, push } from '#/net/clients';
import { loadEraseOptions } from '#/store/eraseOptions';
import { openLocalStore } from '#/store/openLocalStore';
import { createAccount } from './accountObjects';
import { createSession, type SessionOptions } from './session';

export const accountOfDevice = () =>
  createAccount({
    openStore: openLocalStore,
    deviceId,
    makeKeys: (userId, device, { kv }) =>
      new E2EE({ userId, deviceId: device, kv, directory: apiDirectory(chatApi, userId) }),
    sealExisting: async (store) => {
      await loadEraseOptions();
      await store.sealExisting();
    },
  });

export const sessionOfDevice = (events: Pick<SessionOptions, 'onEnd' | 'onReset'>) =>
  createSession({
    auth,
    stranger: defaultProfile,
    resetClients() {
      chatApi.reset();
      callsApi.reset();
    },
    clearMediaCache: chatApi.clearMediaCache,
    leaveServer: [chatApi.deleteKeys, push.disablePush],
    dropDeviceToken: push.dropDeviceToken,
    ...events,
  });

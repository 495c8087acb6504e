/** The session, connected to the clients of this device. */
import { auth, callsApi, chatApi, defaultProfile, push } from '#/net/clients';
import { createSession } from './session';

export const createDeviceSession = (onReset: () => void) =>
  createSession({
    auth,
    defaultProfile,
    resetClients() {
      chatApi.reset();
      callsApi.reset();
    },
    clearMediaCache: chatApi.clearMediaCache,
    leaveServer: [chatApi.deleteKeys, push.disablePush],
    onReset,
  });

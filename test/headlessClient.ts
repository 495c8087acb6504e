/**
 * Signed-in clients without a screen, talking to services of the same process: for tests and
 * benches. Each service answers under an address of its own; other addresses reach the network.
 */

import { createCallsApi } from '#/net/api/callsApi';
import { createChatApi } from '#/net/api/chatApi';
import { type AuthOptions, createAuthClient } from '#/net/auth/authClient';
import { createDeviceId } from '#/net/auth/deviceId';
import type { SessionStore } from '#/net/auth/sessionState';
import type { Service } from '#server/handler';

const network = globalThis.fetch;
const services = new Map<string, Service>();

export function serveAt(baseUrl: string, service: Service): void {
  services.set(new URL(baseUrl).origin, service);
  globalThis.fetch = (input, init) => {
    const request = new Request(input, init);
    const found = services.get(new URL(request.url).origin);
    return found ? found.handle(request) : network(input, init);
  };
}

export interface MemorySessionStore extends SessionStore {
  text: string | null;
}

export const memorySessionStore = (text: string | null = null): MemorySessionStore => ({
  text,
  async get() {
    return this.text;
  },
  async set(next) {
    this.text = next;
  },
  async clear() {
    this.text = null;
  },
});

/** The three clients of one device, as the app makes them. */
export function headlessClient(baseUrl: string, options: Partial<AuthOptions> = {}) {
  const auth = createAuthClient({ baseUrl, store: memorySessionStore(), ...options });
  const account = { baseUrl, getAccessToken: auth.getAccessToken, session: auth.session };
  let deviceId: string | null = null;
  const device = createDeviceId({
    get: async () => deviceId,
    async set(id) {
      deviceId = id;
    },
  });
  return {
    auth,
    calls: createCallsApi(account),
    chat: createChatApi({
      ...account,
      deviceId: device,
      onUnauthorized: () => void auth.recheck(),
    }),
    async signIn(contact: string) {
      await auth.requestOtp(contact);
      return auth.verify(contact, '123456');
    },
  };
}

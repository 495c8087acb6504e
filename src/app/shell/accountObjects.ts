/**
 * The store and the keys of the signed-in account. Both go with the sign-in; the keys come when the
 * device's id could be read, and everything but encrypted chats works without them.
 */

import { createStore, patch } from '#/base/store';
import type { E2EE } from '#/crypto/types';
import type { LocalStore } from '#/store/types';

export interface AccountObjects {
  userId?: string;
  local?: LocalStore;
  e2ee?: E2EE;
}

export interface AccountOptions {
  openStore(userId: string): LocalStore;
  deviceId(): Promise<string>;
  makeKeys(userId: string, deviceId: string, store: LocalStore): E2EE;
  /** Old rows follow the user's choice of how to erase. */
  sealExisting(store: LocalStore): Promise<unknown>;
}

export type Account = ReturnType<typeof createAccount>;

const DEVICE_AGAIN_MS = 5000;

export function createAccount(options: AccountOptions) {
  const objects = createStore<AccountObjects>({});
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastMaking = 0;

  async function makeKeys() {
    const { userId, local } = objects.get();
    if (!userId || !local) return;
    // A wipe makes keys again while the first device id may still be on its way.
    const making = ++lastMaking;
    const isCurrent = () => making === lastMaking && objects.get().local === local;
    let deviceId: string;
    try {
      deviceId = await options.deviceId();
    } catch {
      if (isCurrent()) timer = setTimeout(makeKeys, DEVICE_AGAIN_MS);
      return;
    }
    if (isCurrent()) patch(objects, { e2ee: options.makeKeys(userId, deviceId, local) });
  }

  return {
    objects,
    /** Nobody without an id. */
    enter(userId?: string) {
      if (userId === objects.get().userId) return;
      clearTimeout(timer);
      if (!userId) return objects.set({});
      const local = options.openStore(userId);
      objects.set({ userId, local });
      options.sealExisting(local).catch(() => {});
      void makeKeys();
    },
    /**
     * Deletes what this device keeps of the account. Its old keys may be gone even when the rest
     * failed, so new ones are made and published at once.
     */
    async wipe(clearRows: () => Promise<void>) {
      const { local } = objects.get();
      if (!local) return;
      try {
        await clearRows();
        await local.wipe();
      } finally {
        if (objects.get().local === local) {
          clearTimeout(timer);
          patch(objects, { e2ee: undefined });
          await makeKeys();
        }
      }
    },
  };
}

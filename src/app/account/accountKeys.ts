/**
 * Makes the account's key manager as soon as the device id can be read. Everything except
 * encrypted chats works without it.
 */
import type { DeviceId } from '#/base/ids';
import { createStore } from '#/base/store';
import type { E2EE } from '#/crypto/types';

export interface AccountKeysOptions {
  /** Aborted when the account ends. */
  signal: AbortSignal;
  deviceId(): Promise<DeviceId>;
  make(deviceId: DeviceId): E2EE;
}

const RETRY_MS = 5000;

export function createAccountKeys({ signal, deviceId, make }: AccountKeysOptions) {
  const e2ee = createStore<E2EE | undefined>(undefined);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastAttempt = 0;
  signal.addEventListener('abort', () => clearTimeout(timer));

  /** Replaces the key manager. Only the newest call counts, so there are never two of them. */
  async function renew() {
    if (signal.aborted) return;
    clearTimeout(timer);
    e2ee.set(undefined);
    const attempt = ++lastAttempt;
    // An unreadable secure store is retried below.
    const device = await deviceId().catch(() => undefined);
    if (signal.aborted || attempt !== lastAttempt) return;
    if (device === undefined) timer = setTimeout(renew, RETRY_MS);
    else e2ee.set(make(device));
  }

  return { e2ee, renew };
}

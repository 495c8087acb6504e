/** This device's id on one server. It is generated once and never changes. */
import { toHex } from '#/crypto/bytes';
import { crypto } from '#/platform/crypto';

export interface DeviceIdStore {
  get(): Promise<string | null>;
  set(id: string): Promise<void>;
}

const newDeviceId = () => `d${toHex(crypto.randomBytes(12))}`;

export function createDeviceId(store: DeviceIdStore): () => Promise<string> {
  let reading: Promise<string> | undefined;

  async function readOrMake() {
    const stored = await store.get();
    if (stored && /^[A-Za-z0-9_-]{1,64}$/.test(stored)) return stored;
    const made = newDeviceId();
    // If saving fails, the id is still usable until the app closes.
    await store.set(made).catch(() => {});
    return made;
  }

  return () => {
    reading ??= readOrMake().catch((error) => {
      reading = undefined;
      throw error;
    });
    return reading;
  };
}

/**
 * Small secrets in the browser, encrypted with a non-extractable key. `loadSecrets` decrypts the
 * entries for `getSync` before the app's modules load.
 */
import { change, readEntries, readEntry } from './browserStorage.web';
import type { SecureStore } from './secureStore.types';

/**
 * The stored form of one secret. The nonce is needed again to decrypt; the name is the entry's key
 * and isn't repeated here.
 */
interface SealedSecret {
  nonce: Uint8Array<ArrayBuffer>;
  sealed: ArrayBuffer;
  /** Such an entry is not preloaded. */
  onlyWhileUnlocked: boolean;
}

const KEY_NAME = 'secrets';
const webCrypto = globalThis.crypto;

/**
 * Shared by concurrent callers. Without it, two first calls could each make a key, and the one
 * saved last would replace the key that had already sealed an entry.
 */
let keyReading: Promise<CryptoKey> | null = null;
/**
 * Decrypted values by name; null until `loadSecrets` has finished once.
 */
let opened: Map<string, string> | null = null;

async function readOrMakeKey(): Promise<CryptoKey> {
  const stored = (await readEntry('keys', KEY_NAME)) as CryptoKey | undefined;
  if (stored) return stored;
  // A new key could never decrypt the existing entries.
  if ((await readEntries('secrets')).size > 0) throw new Error('the key of the secrets is missing');
  const made = await webCrypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Saved before it is handed out, so nothing gets sealed with a key that was never stored.
  await change([{ store: 'keys', key: KEY_NAME, value: made }]);
  return made;
}

function secretsKey(): Promise<CryptoKey> {
  keyReading ??= readOrMakeKey().catch((error) => {
    // A kept rejection would fail every later call; cleared, the next one tries again.
    keyReading = null;
    throw error;
  });
  return keyReading;
}

/** The name is authenticated, so that entries can't be swapped. */
const algorithm = (name: string, nonce: Uint8Array<ArrayBuffer>): AesGcmParams => ({
  name: 'AES-GCM',
  iv: nonce,
  additionalData: new TextEncoder().encode(name),
});

async function unseal(name: string, { nonce, sealed }: SealedSecret): Promise<string> {
  const key = await secretsKey();
  const bytes = await webCrypto.subtle.decrypt(algorithm(name, nonce), key, sealed);
  return new TextDecoder().decode(bytes);
}

export async function loadSecrets(): Promise<void> {
  const entries = [...(await readEntries('secrets'))] as [string, SealedSecret][];
  const readable = entries.filter(([, secret]) => !secret.onlyWhileUnlocked);
  // Assigned only after all entries are decrypted. One that fails rejects the whole load and
  // leaves `opened` as it was.
  opened = new Map(
    await Promise.all(
      readable.map(async ([name, secret]) => [name, await unseal(name, secret)] as const),
    ),
  );
}

export const secureStore: SecureStore = {
  async get(name) {
    const secret = (await readEntry('secrets', name)) as SealedSecret | undefined;
    return secret ? unseal(name, secret) : null;
  },
  async set(name, value, options) {
    const onlyWhileUnlocked = options?.onlyWhileUnlocked ?? false;
    // AES-GCM must not use a nonce twice under one key, so each write draws 12 new random bytes,
    // even for the same name.
    const nonce = webCrypto.getRandomValues(new Uint8Array(12));
    const text = new TextEncoder().encode(value);
    const key = await secretsKey();
    const sealed = await webCrypto.subtle.encrypt(algorithm(name, nonce), key, text);
    const secret: SealedSecret = { nonce, sealed, onlyWhileUnlocked };
    await change([{ store: 'secrets', key: name, value: secret }]);
    if (!onlyWhileUnlocked) opened?.set(name, value);
  },
  async delete(name) {
    await change([{ store: 'secrets', key: name, value: undefined }]);
    opened?.delete(name);
  },
  // Gives null for an unknown name, and also for an entry left out of the preload, which only
  // `get` can read.
  getSync(name) {
    if (!opened) throw new Error('the secrets are not loaded yet');
    return opened.get(name) ?? null;
  },
};

/**
 * An encrypted disk cache for media, with its own key. Its size is bounded, and the oldest writes
 * are evicted first. Reading and writing never fail.
 */
import { createSerial } from '#/base/serial';
import { concatBytes, utf8 } from '#/crypto/bytes';
import { aeadOpen, aeadSeal, randomBytes } from '#/crypto/primitives';
import type { MediaCache } from '#/net/types';

export const MEDIA_CACHE_MAX_BYTES = 200 * 1024 * 1024;
export const MEDIA_CACHE_MAX_FILE = 4 * 1024 * 1024;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;

export interface CacheEntryInfo {
  id: string;
  /** Bytes as stored. */
  size: number;
  /** When it was written, in milliseconds; 0 when unknown. */
  stored: number;
}

export interface MediaCacheStore {
  loadKey(): Promise<Uint8Array | null>;
  /** Null deletes it. */
  saveKey(key: Uint8Array | null): Promise<void>;
  read(id: string): Promise<Uint8Array | null>;
  write(id: string, bytes: Uint8Array): Promise<void>;
  list(): Promise<CacheEntryInfo[]>;
  delete(id: string): Promise<void>;
  clear(): Promise<void>;
}

/** The id is authenticated, so an entry can't be decrypted under another id. */
const boundTo = (id: string) => utf8(`qm-media-cache:${id}`);

export function createMediaCache(
  store: MediaCacheStore,
  { maxBytes = MEDIA_CACHE_MAX_BYTES, maxFile = MEDIA_CACHE_MAX_FILE } = {},
): MediaCache {
  const inTurn = createSerial();
  let key: Uint8Array | null = null;
  /** Incremented by `clear`, which cancels the writes that were started before it. */
  let generation = 0;

  async function readKey(): Promise<Uint8Array | null> {
    if (key) return key;
    const begunIn = generation;
    const stored = await store.loadKey();
    // Otherwise a `clear` has deleted the key meanwhile.
    if (begunIn === generation) key ??= stored;
    return key;
  }

  async function makeKey(): Promise<Uint8Array> {
    const made = randomBytes(KEY_BYTES);
    await store.saveKey(made);
    key = made;
    return made;
  }

  async function evict() {
    const entries = (await store.list()).sort((a, b) => a.stored - b.stored);
    let total = entries.reduce((sum, entry) => sum + entry.size, 0);
    for (const entry of entries) {
      if (total <= maxBytes) break;
      await store.delete(entry.id);
      total -= entry.size;
    }
  }

  async function read(id: string): Promise<Uint8Array | null> {
    await inTurn(() => {});
    const sealKey = await readKey();
    const entry = sealKey && (await store.read(id));
    if (!entry) return null;
    try {
      const nonce = entry.subarray(0, NONCE_BYTES);
      return aeadOpen(sealKey, nonce, boundTo(id), entry.subarray(NONCE_BYTES));
    } catch {
      await inTurn(() => store.delete(id));
      return null;
    }
  }

  return {
    // A failed read is a cache miss, and a failed write only costs another download.
    get: (id) => read(id).catch(() => null),
    async put(id, bytes) {
      if (bytes.length > maxFile) return;
      const begunIn = generation;
      await inTurn(async () => {
        if (begunIn !== generation) return;
        const sealKey = (await readKey()) ?? (await makeKey());
        const nonce = randomBytes(NONCE_BYTES);
        await store.write(id, concatBytes(nonce, aeadSeal(sealKey, nonce, boundTo(id), bytes)));
        await evict();
      }).catch(() => {
        // The media is downloaded again the next time.
      });
    },
    ids: () => inTurn(async () => (await store.list()).map((entry) => entry.id)),
    remove: (ids) =>
      inTurn(async () => {
        for (const id of ids) await store.delete(id);
      }),
    async clear() {
      generation += 1;
      await inTurn(async () => {
        key = null;
        // The files go even if the secure store fails, because not all of them are sealed.
        await store.saveKey(null).finally(store.clear);
      });
    },
  };
}

/**
 * An encrypted disk cache for media, with its own key. Its size is bounded, and the oldest writes
 * are evicted first. Reading and writing never fail.
 */
import { createSerial } from '#/base/serial';
import { concatBytes, utf8 } from '#/crypto/bytes';
import { aeadOpen, aeadSeal, randomBytes } from '#/crypto/primitives';
import type { MediaCache } from '#/net/types';
import { type CacheEntryInfo, createCacheIndex } from './cacheIndex';

export const MEDIA_CACHE_MAX_BYTES = 200 * 1024 * 1024;
export const MEDIA_CACHE_MAX_FILE = 4 * 1024 * 1024;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;

/** The files, by name. */
export interface MediaCacheStore {
  loadKey(): Promise<Uint8Array | null>;
  /** Null deletes it. */
  saveKey(key: Uint8Array | null): Promise<void>;
  read(name: string): Promise<Uint8Array | null>;
  write(name: string, bytes: Uint8Array): Promise<void>;
  /** Slow on a phone. Files may be written and deleted meanwhile. */
  list(): Promise<CacheEntryInfo[]>;
  delete(name: string): Promise<void>;
  clear(): Promise<void>;
}

/** Ids come from other people's messages. */
const fileName = (id: string) => id.replace(/[^A-Za-z0-9_-]/g, '_');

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
  let index = createCacheIndex(store.list);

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

  async function remove(name: string) {
    await store.delete(name);
    index.noteRemoval(name);
  }

  /** The first eviction waits until the folder is read. Reads and writes go on meanwhile. */
  async function evict() {
    await index.read();
    await inTurn(async () => {
      let oldest = index.oldestBeyond(maxBytes);
      while (oldest !== undefined) {
        await remove(oldest);
        oldest = index.oldestBeyond(maxBytes);
      }
    });
  }

  async function read(id: string): Promise<Uint8Array | null> {
    await inTurn(() => {});
    const sealKey = await readKey();
    const entry = sealKey && (await store.read(fileName(id)));
    if (!entry) return null;
    try {
      const nonce = entry.subarray(0, NONCE_BYTES);
      return aeadOpen(sealKey, nonce, boundTo(id), entry.subarray(NONCE_BYTES));
    } catch {
      await inTurn(() => remove(fileName(id)));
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
        const sealed = concatBytes(nonce, aeadSeal(sealKey, nonce, boundTo(id), bytes));
        // First, because a failed write can leave a part of the file.
        index.noteWrite(fileName(id), sealed.length);
        await store.write(fileName(id), sealed);
      })
        .then(evict)
        .catch(() => {
          // The media is downloaded again the next time.
        });
    },
    async ids() {
      await index.read();
      return inTurn(() => index.names());
    },
    remove: (ids) =>
      inTurn(async () => {
        for (const id of ids) await remove(fileName(id));
      }),
    async clear() {
      generation += 1;
      await inTurn(async () => {
        key = null;
        // The files go even if the secure store fails, because not all of them are sealed.
        await store
          .saveKey(null)
          .finally(store.clear)
          .finally(() => {
            index = createCacheIndex(store.list);
          });
      });
    },
  };
}

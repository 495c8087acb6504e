/**
 * The files of the sealed media cache, one folder and one key for each server. Clearing it also
 * removes the photos of people and groups, which the phone's image library keeps unencrypted.
 */
import { failAfter } from '#/base/failAfter';
import { scoped } from '#/base/serverList';
import { fromHex, toHex } from '#/crypto/bytes';
import { files } from '#/platform/files';
import { secureStore } from '#/platform/secureStore';
import type { MediaCacheStore } from './mediaCache';

/** Shared by all servers. The library makes the folder anew when it is missing. */
export const LIBRARY_CACHE = 'cache/image_cache';

const folder = () => `cache/${scoped('media-cache')}`;
const fileOf = (name: string) => `${folder()}/${name}`;
const keyName = () => scoped('qm-media-cache-key');

/** Without the cache, pictures are downloaded; a secure store that hangs must not hold them up. */
const inTime = <T>(work: Promise<T>) => failAfter(work, 4_000, 'secure store did not answer');

export const mobileMediaCacheStore: MediaCacheStore = {
  read: (name) => files.read(fileOf(name)),
  async write(name, bytes) {
    if (!files.exists(folder())) await files.makeFolder(folder());
    await files.write(fileOf(name), bytes);
  },
  delete: (name) => files.remove(fileOf(name)),
  list: async () =>
    (await files.listInBackground(folder()))
      .filter((entry) => !entry.folder)
      .map(({ name, size, modified }) => ({ id: name, size, stored: modified })),
  async clear() {
    await files.remove(LIBRARY_CACHE);
    await files.remove(folder());
  },
  async loadKey() {
    const text = await inTime(secureStore.get(keyName()));
    return text ? fromHex(text) : null;
  },
  saveKey: (key) =>
    inTime(key ? secureStore.set(keyName(), toHex(key)) : secureStore.delete(keyName())),
};

import type { MediaCacheStore } from '#/net/media/mediaCache';

/** The cache's files in memory, written one millisecond apart. */
export function memoryCacheStore() {
  const entries = new Map<string, { bytes: Uint8Array; stored: number }>();
  let key: Uint8Array | null = null;
  let clock = 0;
  const store: MediaCacheStore = {
    loadKey: async () => key,
    async saveKey(next) {
      key = next;
    },
    read: async (id) => entries.get(id)?.bytes ?? null,
    async write(id, bytes) {
      clock += 1;
      entries.set(id, { bytes, stored: clock });
    },
    list: async () =>
      [...entries].map(([id, { bytes, stored }]) => ({ id, size: bytes.length, stored })),
    async delete(id) {
      entries.delete(id);
    },
    async clear() {
      entries.clear();
    },
  };
  return { store, entries, key: () => key };
}

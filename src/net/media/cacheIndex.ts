/**
 * The names and sizes of the cached files, in memory. On a phone, reading a folder of thousands of
 * photos takes too long to be done for each new one. Files may be written and removed while it is
 * read.
 */
import { sumOf } from '#/base/lists';

export interface CacheEntryInfo {
  /** The file's name. */
  id: string;
  /** Bytes as stored. */
  size: number;
  /** When it was written, in milliseconds; 0 when unknown. */
  stored: number;
}

export function createCacheIndex(list: () => Promise<CacheEntryInfo[]>) {
  /** Bytes by name, the oldest write first. */
  let sizes = new Map<string, number>();
  let total = 0;
  /** Names removed before the folder was read to its end, which its listing may still contain. */
  let removed: Set<string> | null = new Set();
  let reading: Promise<void> | null = null;

  async function readFolder() {
    const listed = (await list()).sort((a, b) => a.stored - b.stored);
    const older = listed.filter(({ id }) => !sizes.has(id) && !removed?.has(id));
    sizes = new Map([...older.map(({ id, size }) => [id, size] as const), ...sizes]);
    total += sumOf(older.map(({ size }) => size));
    removed = null;
  }

  function forget(name: string) {
    total -= sizes.get(name) ?? 0;
    sizes.delete(name);
  }

  return {
    /** Resolves when the index is complete. A failed reading is tried again by the next call. */
    read(): Promise<void> {
      reading ??= readFolder().catch((error) => {
        reading = null;
        throw error;
      });
      return reading;
    },
    noteWrite(name: string, size: number) {
      forget(name);
      sizes.set(name, size);
      total += size;
    },
    noteRemoval(name: string) {
      forget(name);
      removed?.add(name);
    },
    names: () => [...sizes.keys()],
    /** The file to evict next; undefined while all fit. */
    oldestBeyond: (maxBytes: number) => (total > maxBytes ? sizes.keys().next().value : undefined),
  };
}

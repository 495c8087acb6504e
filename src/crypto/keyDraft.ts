/**
 * Buffers changes to the key-value table and writes them atomically. A partial write could consume
 * a prekey without storing its session, which would make that session's messages unreadable.
 */
import type { KeyChanges, KeyValues } from './types';

export interface KeyDraft extends KeyValues {
  /** `write`, if given, is called even when nothing has changed. */
  commit(write?: KeyValues['write']): Promise<void>;
}

/** Reads see the buffered changes. Drafts can be nested. */
export function draftOver(keys: KeyValues): KeyDraft {
  const changes = new Map<string, string | null>();
  return {
    async get(name) {
      const changed = changes.get(name);
      return changed === undefined ? keys.get(name) : changed;
    },
    async set(name, value) {
      changes.set(name, value);
    },
    async del(name) {
      changes.set(name, null);
    },
    async write(more: KeyChanges) {
      for (const [name, value] of more) changes.set(name, value);
    },
    async commit(write) {
      if (changes.size === 0 && !write) return;
      const buffered = new Map(changes);
      changes.clear();
      await (write ? write(buffered) : keys.write(buffered));
    },
  };
}

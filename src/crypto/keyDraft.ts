/**
 * Changes to the key-value table that are held back and then written all at once. An interrupted
 * write would leave a session without the prekey it used up, and its messages closed for good.
 */
import type { KeyChanges, KeyValues } from './types';

export interface KeyDraft extends KeyValues {
  commit(): Promise<void>;
}

/** Reads see the held-back changes. Drafts can be made over drafts. */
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
    async commit() {
      if (changes.size === 0) return;
      const held = new Map(changes);
      changes.clear();
      await keys.write(held);
    },
  };
}

/**
 * Remembers the phone number or e-mail address by which each person was found, so that they can be
 * saved to the phone's contacts later. Stored as one JSON object by user id, oldest entry first.
 */
import type { UserId } from '#/base/ids';
import { createSerial } from '#/base/serial';
import type { LocalStore } from '#/store/types';

export type MetaStore = Pick<LocalStore, 'getMeta' | 'setMeta'>;
export type KnownContacts = Map<string, string>;

const KEY = 'known-contacts';
const MAX_KNOWN = 500;

export function createKnownContacts(store: MetaStore | undefined) {
  const inTurn = createSerial();
  const read = async () => parseKnown((await store?.getMeta(KEY)) ?? '');

  async function remember(userId: UserId, value: string) {
    const known = await read();
    known.delete(userId);
    known.set(userId, value);
    await store?.setMeta(KEY, writeKnown([...known].slice(-MAX_KNOWN)));
  }

  return {
    async rememberKnown(userId: UserId, value: string): Promise<void> {
      if (value.startsWith('@')) return;
      // A lost entry only hides the offer to save this person.
      await inTurn(() => remember(userId, value)).catch(() => {});
    },
    /** Never rejects: an unreadable list knows nobody. */
    knownFor: (userId: UserId): Promise<string | undefined> =>
      inTurn(read).then(
        (known) => known.get(userId),
        () => undefined,
      ),
  };
}

// An object would move all-digit ids to the front, so entries are read and written as text.
const ENTRY = /("(?:[^"\\]|\\.)*")\s*:\s*("(?:[^"\\]|\\.)*")/g;

function parseKnown(text: string): KnownContacts {
  try {
    JSON.parse(text);
    if (!text.trimStart().startsWith('{')) return new Map();
    const entries = [...text.matchAll(ENTRY)];
    return new Map(entries.map(([, id, value]) => [JSON.parse(id!), JSON.parse(value!)]));
  } catch {
    return new Map();
  }
}

const writeKnown = (entries: [string, string][]) =>
  `{${entries.map((entry) => entry.map((text) => JSON.stringify(text)).join(':')).join(',')}}`;

/**
 * Copies of unsent files in the account's encrypted database. Each is removed after its message has
 * left the outbox. They belong to no chat, because what others clear there or what expires must not
 * take them along.
 */
import type { MessageId } from '#/base/ids';
import { createSerial } from '#/base/serial';
import { createStoredList, isStoredEntry } from '#/engine/device/storedList';
import type { OutboxItem } from '#/engine/queues.types';
import type { LocalStore } from '#/store/types';
import { OUTBOX } from './outbox';

const NO_CHAT = 'unsent';

/**
 * One file at a time is in memory. Shared by the whole app, because an account that starts again looks
 * for the copies that its end still stores.
 */
const inTurn = createSerial();

/** The id under which the copy shows, as any attachment that the store has. */
export const keptId = (id: MessageId) => `${NO_CHAT}:${id}`;

export interface KeptFiles {
  /** Resolves to false if the message isn't saved, or not any more. */
  keep(id: MessageId, type: string, read: () => Promise<Uint8Array>): Promise<boolean>;
  read(id: MessageId): Promise<Uint8Array | undefined>;
  /** Removes the copies whose message has left the outbox. Returns the media ids of the others. */
  tidy(): Promise<ReadonlySet<string>>;
}

export function createKeptFiles(store: LocalStore): KeptFiles {
  const outbox = createStoredList<OutboxItem>(store, OUTBOX, isStoredEntry, 'invalid outbox');

  async function tidy() {
    const kept = await store.mediaOf(NO_CHAT);
    if (kept.length === 0) return new Set<string>();
    // Read second, because a message is saved before its file. Rejects if it can't be read.
    const saved = new Set((await outbox.list()).map(({ id }) => keptId(id)));
    const ids = kept.map(({ mediaId }) => mediaId);
    const unsent = new Set(ids.filter((id) => saved.has(id)));
    // This also destroys their key, if the user has chosen that.
    if (unsent.size === 0) await store.clear(NO_CHAT);
    else for (const id of ids) if (!unsent.has(id)) await store.removeAttachment(NO_CHAT, id);
    return unsent;
  }

  return {
    keep: (id, type, read) =>
      inTurn(async () => {
        if (await store.hasMedia(keptId(id))) return true;
        // The phone was full, or the user has erased everything.
        if (!(await outbox.list()).some((item) => item.id === id)) return false;
        const copy = { mediaId: keptId(id), mime: type, bytes: await read() };
        await store.putMedia(NO_CHAT, { ...copy, seq: 0, createdAt: new Date().toISOString() });
        // It may have been sent or erased meanwhile.
        return (await tidy()).has(keptId(id));
      }),
    read: async (id) => (await store.getMedia(keptId(id)))?.bytes,
    tidy: () => inTurn(tidy),
  };
}

/**
 * Copies of unsent files in the account's encrypted database. A copy is stored only for a message that
 * is saved in the outbox, and is removed after that has left it. The copies belong to no chat, because
 * what others clear there or what expires must not take them along.
 */
import type { MessageId } from '#/base/ids';
import { createSerial } from '#/base/serial';
import { createStoredList, isStoredEntry } from '#/engine/device/storedList';
import type { OutboxItem } from '#/engine/queues.types';
import type { LocalStore } from '#/store/types';
import { OUTBOX } from './outbox';

const NO_CHAT = 'unsent';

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
  /** One file at a time is in memory. */
  const inTurn = createSerial();

  async function tidy() {
    const kept = await store.mediaOf(NO_CHAT);
    if (kept.length === 0) return new Set<string>();
    // Read second, because a message is saved before its file. Rejects if it can't be read.
    const unsent = new Set((await outbox.list()).map(({ id }) => keptId(id)));
    for (const { mediaId } of kept) {
      if (!unsent.has(mediaId)) await store.removeAttachment(NO_CHAT, mediaId);
    }
    return new Set(kept.map(({ mediaId }) => mediaId).filter((id) => unsent.has(id)));
  }

  return {
    keep: (id, type, read) =>
      inTurn(async () => {
        if (await store.hasMedia(keptId(id))) return true;
        const bytes = await read();
        const createdAt = new Date().toISOString();
        await store.putMedia(NO_CHAT, {
          mediaId: keptId(id),
          seq: 0,
          createdAt,
          mime: type,
          bytes,
        });
        // The message may not be saved, or not any more: it was sent, or the user has erased all.
        return (await tidy()).has(keptId(id));
      }),
    read: async (id) => (await store.getMedia(keptId(id)))?.bytes,
    tidy: () => inTurn(tidy),
  };
}

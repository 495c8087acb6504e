/**
 * Wraps the database store with the user's erase options: each chat can be encrypted with its own
 * key, which is destroyed with it, and content can be overwritten before it is deleted.
 */
import type { ChatId } from '#/base/ids';
import { createKeyedSerial } from '#/base/serial';
import type { KeptMessage } from '#/model/records';
import { createChatKeys } from './chatKeys';
import { isSealedBytes, sealMedia, sealMsg } from './chatSeal';
import { decryptingReads } from './decryptingReads';
import { isSealedRow } from './storedRow';
import type {
  ChatKeyring,
  DatabaseStore,
  EraseOptions,
  KeptMedia,
  LocalStore,
  RowSelector,
} from './types';
import { withRows } from './withRows';

/** Shared by all store objects: two of one account must not make two keys for a chat. */
const inChat = createKeyedSerial();

/** Locks all these chats in a fixed order, so that two callers can't deadlock. */
const inChats = (chatIds: ChatId[], work: () => Promise<void>): Promise<void> =>
  chatIds.toSorted().reduceRight((inner, id) => () => inChat(id, inner), work)();

export function erasableStore(
  store: DatabaseStore,
  keyring: ChatKeyring,
  loadOptions: () => Promise<EraseOptions>,
): LocalStore {
  const { keyedChats, readKey, writeKey } = createChatKeys(store, keyring);
  let wipeCount = 0;

  async function putMediaSealed(chatId: ChatId, key: Uint8Array, media: KeptMedia) {
    const bytes = sealMedia(key, chatId, media.mediaId, media.bytes);
    await store.putMedia(chatId, { ...media, bytes });
  }

  /** Deletes after overwriting, where the user chose so. */
  const erasing = <T>(chatId: ChatId, selector: RowSelector, remove: () => Promise<T>) =>
    inChat(chatId, async () => {
      const { overwrite } = await loadOptions();
      // A single message is deleted together with its media, in one transaction.
      if (selector.id === undefined) await store.removeMedia(chatId, selector, overwrite);
      if (overwrite) await store.scramble(chatId, selector);
      return remove();
    });

  async function sealChat(chatId: ChatId) {
    // This runs at every start, when reading a whole history would delay the first screen.
    if (!(await store.hasPlain(chatId))) return;
    const rows = await store.list(chatId);
    const plain = rows.filter((row) => !isSealedRow(row)) as KeptMessage[];
    const media = await store.mediaOf(chatId);
    const key = await writeKey(chatId);
    await store.put(
      chatId,
      plain.map((msg) => sealMsg(key, chatId, msg)),
    );
    for (const entry of media) {
      const bytes = (await store.getMedia(entry.mediaId))?.bytes;
      if (bytes && !isSealedBytes(bytes)) await putMediaSealed(chatId, key, { ...entry, bytes });
    }
  }

  return {
    ...store,
    ...decryptingReads(store, readKey),

    put: (chatId, rows, others) =>
      inChat(chatId, async () => {
        if (rows.length === 0) return store.put(chatId, [], others);
        const { keys, overwrite } = await loadOptions();
        const key = keys && (await writeKey(chatId));
        const written = key ? rows.map((msg) => sealMsg(key, chatId, msg)) : rows;
        const placeholders = written.filter((_, at) => rows[at]!.deleted);
        // If the app ended after plain random data, nothing would show that a message was deleted.
        if (overwrite) for (const row of placeholders) await store.scrambleAround(chatId, row);
        return store.put(chatId, written, { ...others, removed: placeholders.map(({ id }) => id) });
      }),

    removeById: (chatId, id) => erasing(chatId, { id }, () => store.removeById(chatId, id)),
    pruneBefore: (chatId, time) =>
      erasing(chatId, { before: time }, () => store.pruneBefore(chatId, time)),

    removeAttachment: (chatId, mediaId) =>
      inChat(chatId, async () => {
        const { overwrite } = await loadOptions();
        await store.removeMedia(chatId, { mediaId }, overwrite);
      }),

    clear: (chatId, meta) =>
      inChat(chatId, async () => {
        const { overwrite } = await loadOptions();
        await store.removeMedia(chatId, {}, overwrite);
        if (overwrite) {
          await store.scramble(chatId, {}, meta);
          await store.clear(chatId);
        } else {
          await store.clear(chatId, meta);
        }
        await keyring.delete(chatId);
      }),

    get wipeCount() {
      return wipeCount;
    },
    async wipe() {
      wipeCount += 1;
      // Options that can't be read must not prevent the wipe, so it assumes the thorough one.
      const { overwrite } = await loadOptions().catch(() => ({ overwrite: true }));
      const lists = await Promise.all(
        [keyedChats, store.chatIds].map((read) => read().catch(() => [])),
      );
      const chatIds = [...new Set(lists.flat())];
      // Block writes meanwhile, or they would be encrypted with a key that is about to be deleted.
      await inChats(chatIds, async () => {
        if (overwrite) {
          // Overwriting is best effort, and must not prevent the wipe.
          for (const chatId of chatIds) await store.scramble(chatId, {}).catch(() => {});
        }
        try {
          await store.wipe();
        } finally {
          // One key that can't be deleted must not keep the others, or hide the result of the wipe.
          for (const chatId of chatIds) await keyring.delete(chatId).catch(() => {});
        }
      });
    },

    putMedia: (chatId, media) =>
      inChat(chatId, async () => {
        if (!(await loadOptions()).keys) return store.putMedia(chatId, media);
        return putMediaSealed(chatId, await writeKey(chatId), media);
      }),

    async sealExisting() {
      // This runs at every start, so return early rather than delay the first screen with a query.
      if (!(await loadOptions()).keys) return;
      for (const chatId of await store.chatIds()) {
        if (!(await loadOptions()).keys) return;
        await withRows(chatId, () => inChat(chatId, () => sealChat(chatId)));
      }
    },
  };
}

/**
 * Wraps the database store with the user's erase options: each chat can be encrypted with its own
 * key, which is destroyed with it, and content can be overwritten before it is deleted.
 */
import { createKeyedSerial } from '#/base/serial';
import type { KeptMessage } from '#/model/records';
import { createChatKeys } from './chatKeys';
import { isSealedBytes, openMedia, openMsg, sealMedia, sealMsg } from './chatSeal';
import { isHit } from './databaseSearch';
import { isSealedRow } from './storedRow';
import type {
  ChatKeyring,
  DatabaseStore,
  EraseOptions,
  KeptMedia,
  LocalStore,
  RowSelector,
  SealedHit,
  StoredRow,
  StoreHit,
} from './types';
import { withRows } from './withRows';

const SEARCH_BATCH = 200;
const READ_ON = 100;

/** Shared by all store objects: two of one account must not make two keys for a chat. */
const inChat = createKeyedSerial();

/** Locks all these chats in a fixed order, so that two callers can't deadlock. */
const inChats = (chatIds: string[], work: () => Promise<void>): Promise<void> =>
  chatIds.toSorted().reduceRight((inner, id) => () => inChat(id, inner), work)();

const letOthersRun = () => new Promise<void>((resolve) => setTimeout(resolve, 0));

const newestFirst = (a: StoreHit, b: StoreHit) =>
  a.msg.createdAt < b.msg.createdAt ? 1 : a.msg.createdAt > b.msg.createdAt ? -1 : 0;

export function erasableStore(
  store: DatabaseStore,
  keyring: ChatKeyring,
  loadOptions: () => Promise<EraseOptions>,
): LocalStore {
  const { keyedChats, readKey, writeKey } = createChatKeys(store, keyring);

  /** Rows that do not open are left out. */
  async function openRows(chatId: string, rows: StoredRow[]): Promise<KeptMessage[]> {
    if (!rows.some(isSealedRow)) return rows as KeptMessage[];
    const key = await readKey(chatId);
    return rows
      .map((row) => (isSealedRow(row) ? key && openMsg(key, chatId, row) : row))
      .filter((row) => row !== null);
  }

  /**
   * Reads further rows to replace undecryptable ones, because callers take a short page as the
   * last.
   */
  async function openPage(chatId: string, limit?: number, beforeSeq?: number) {
    let page = await store.list(chatId, limit, beforeSeq);
    let opened = await openRows(chatId, page);
    if (limit === undefined) return opened;
    for (let size = limit; opened.length < limit && page.length === size; ) {
      size = Math.max(limit, READ_ON);
      page = await store.list(chatId, size, page[0]!.seq);
      opened = [...(await openRows(chatId, page)), ...opened];
    }
    return opened.slice(-limit);
  }

  async function putMediaSealed(chatId: string, key: Uint8Array, media: KeptMedia) {
    const bytes = sealMedia(key, chatId, media.mediaId, media.bytes);
    await store.putMedia(chatId, { ...media, bytes });
  }

  /** Deletes after overwriting, where the user chose so. */
  const erasing = <T>(chatId: string, selector: RowSelector, remove: () => Promise<T>) =>
    inChat(chatId, async () => {
      if ((await loadOptions()).overwrite) await store.scramble(chatId, selector);
      return remove();
    });

  async function sealedMatches(batch: SealedHit[], query: string): Promise<StoreHit[]> {
    const matches: StoreHit[] = [];
    const chatKeys = new Map<string, Uint8Array | null>();
    for (const { chatId, row } of batch) {
      if (!chatKeys.has(chatId)) chatKeys.set(chatId, await readKey(chatId));
      const key = chatKeys.get(chatId);
      const msg = key && openMsg(key, chatId, row);
      if (msg && isHit(msg, query)) matches.push({ chatId, msg });
    }
    return matches;
  }

  async function sealChat(chatId: string) {
    const rows = await store.list(chatId);
    const plain = rows.filter((row) => !isSealedRow(row)) as KeptMessage[];
    const media = await store.mediaOf(chatId);
    if (plain.length === 0 && media.length === 0) return;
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

    list: (chatId, limit, beforeSeq) => openPage(chatId, limit, beforeSeq),

    put: (chatId, rows) =>
      inChat(chatId, async () => {
        if (rows.length === 0) return;
        const { keys, overwrite } = await loadOptions();
        if (overwrite) {
          for (const { id, deleted } of rows) if (deleted) await store.scramble(chatId, { id });
        }
        if (!keys) return store.put(chatId, rows);
        const key = await writeKey(chatId);
        return store.put(
          chatId,
          rows.map((msg) => sealMsg(key, chatId, msg)),
        );
      }),

    removeById: (chatId, id) => erasing(chatId, { id }, () => store.removeById(chatId, id)),
    pruneBefore: (chatId, time) =>
      erasing(chatId, { before: time }, () => store.pruneBefore(chatId, time)),

    clear: (chatId, meta) =>
      inChat(chatId, async () => {
        if ((await loadOptions()).overwrite) {
          await store.scramble(chatId, {}, meta);
          await store.clear(chatId);
        } else {
          await store.clear(chatId, meta);
        }
        await keyring.delete(chatId);
      }),

    async wipe() {
      const { overwrite } = await loadOptions();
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

    async getMedia(mediaId) {
      const media = await store.getMedia(mediaId);
      if (!media || !isSealedBytes(media.bytes)) return media;
      const chatId = await store.chatOfMedia(mediaId);
      const key = chatId === null ? null : await readKey(chatId);
      const bytes = key && openMedia(key, chatId!, mediaId, media.bytes);
      return bytes && { mime: media.mime, bytes };
    },

    async search(query, limit) {
      const plain = await store.search(query, limit);
      const sealed = await store.sealedRows();
      const matches: StoreHit[] = [];
      for (let at = 0; at < sealed.length && matches.length < limit; at += SEARCH_BATCH) {
        if (at > 0) await letOthersRun();
        matches.push(...(await sealedMatches(sealed.slice(at, at + SEARCH_BATCH), query)));
      }
      return [...plain, ...matches].sort(newestFirst).slice(0, limit);
    },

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

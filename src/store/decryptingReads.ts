/** Reads and searches rows and media, decrypting those that are stored under their chat's key. */
import type { ChatId } from '#/base/ids';
import type { KeptMessage } from '#/model/records';
import { isSealedBytes, openMedia, openMsg } from './chatSeal';
import { isHit } from './databaseSearch';
import { isSealedRow } from './storedRow';
import type { DatabaseStore, LocalStore, SealedHit, StoredRow, StoreHit } from './types';

const SEARCH_BATCH = 200;
/**
 * The least number of rows to read when a page has to be filled up, so that small limits don't
 * cause many queries.
 */
const READ_ON = 100;

const letOthersRun = () => new Promise<void>((resolve) => setTimeout(resolve, 0));

const newestFirst = (a: StoreHit, b: StoreHit) =>
  a.msg.createdAt < b.msg.createdAt ? 1 : a.msg.createdAt > b.msg.createdAt ? -1 : 0;

export function decryptingReads(
  store: DatabaseStore,
  readKey: (chatId: ChatId) => Promise<Uint8Array | null>,
): Pick<LocalStore, 'list' | 'getMedia' | 'search'> {
  /** Rows that do not open are left out. */
  async function openRows(chatId: ChatId, rows: StoredRow[]): Promise<KeptMessage[]> {
    // The key is read only if a row needs it. Without a key, sealed rows are dropped and plain
    // ones are kept.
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
  async function openPage(chatId: ChatId, limit?: number, beforeSeq?: number) {
    let page = await store.list(chatId, limit, beforeSeq);
    let opened = await openRows(chatId, page);
    if (limit === undefined) return opened;
    // Pages are oldest first, so the next one ends before `page[0]`. If 10 of 50 rows don't open,
    // up to 100 older ones are read. A page shorter than requested means that the chat has no
    // more.
    for (let size = limit; opened.length < limit && page.length === size; ) {
      size = Math.max(limit, READ_ON);
      page = await store.list(chatId, size, page[0]!.seq);
      opened = [...(await openRows(chatId, page)), ...opened];
    }
    // Reading on may give more than was asked for; the newest are kept.
    return opened.slice(-limit);
  }

  async function sealedMatches(batch: SealedHit[], query: string): Promise<StoreHit[]> {
    const matches: StoreHit[] = [];
    // Null is remembered too, so a chat without a key is looked up once per batch.
    const chatKeys = new Map<string, Uint8Array | null>();
    for (const { chatId, row } of batch) {
      if (!chatKeys.has(chatId)) chatKeys.set(chatId, await readKey(chatId));
      const key = chatKeys.get(chatId);
      const msg = key && openMsg(key, chatId, row);
      if (msg && isHit(msg, query)) matches.push({ chatId, msg });
    }
    return matches;
  }

  return {
    list: openPage,

    async getMedia(mediaId) {
      const media = await store.getMedia(mediaId);
      if (!media || !isSealedBytes(media.bytes)) return media;
      const chatId = await store.chatOfMedia(mediaId);
      const key = chatId === null ? null : await readKey(chatId);
      // A key exists only if the chat was found, so `chatId` is not null here. Without a key the
      // result is null, as for missing media.
      const bytes = key && openMedia(key, chatId!, mediaId, media.bytes);
      return bytes && { mime: media.mime, bytes };
    },

    async search(query, limit) {
      const plain = await store.search(query, limit);
      const sealed = await store.sealedRows();
      const matches: StoreHit[] = [];
      // Sealed rows come newest first, so once enough have matched, the remaining batches hold
      // only older ones.
      for (let at = 0; at < sealed.length && matches.length < limit; at += SEARCH_BATCH) {
        if (at > 0) await letOthersRun();
        matches.push(...(await sealedMatches(sealed.slice(at, at + SEARCH_BATCH), query)));
      }
      // Either list alone may supply all the newest hits, so each is searched up to the full limit
      // before they are merged.
      return [...plain, ...matches].sort(newestFirst).slice(0, limit);
    },
  };
}

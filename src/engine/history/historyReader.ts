/**
 * Reads pages of a chat's history from the store, the server, or both. Messages removed on this
 * device are skipped and the page is filled up with older ones, so a page is only short at the
 * start of the history.
 */

import type { ChatId, MessageId } from '#/base/ids';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { goneHere } from '#/engine/device/goneHere';
import type { HistoryPage, PageReader } from '#/engine/queues.types';
import { storedAt } from '#/engine/reactions/storedReactions';
import { isDeviceKept, markedOnlyHere } from '#/engine/sync/keptView';
import type { Conversation, KeptMessage } from '#/model/records';
import type { ChatApi } from '#/net/types';
import { fromServer } from '#/store/pins';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';

/** One read of a source: all its messages from `floor` up to the cursor. */
interface Reading {
  messages: KeptMessage[];
  /** 0 if the source has no older messages. */
  floor: number;
}

type Source = (before: number, size: number) => Promise<Reading>;

const readingOf = (messages: KeptMessage[], size: number): Reading => ({
  messages,
  floor: messages.length < size ? 0 : messages[0]!.seq,
});

const fromStore =
  (store: LocalStore, chatId: ChatId): Source =>
  async (before, size) =>
    readingOf(await store.list(chatId, size, before || undefined), size);

const fromApi =
  (api: ChatApi, chat: Conversation, signal?: AbortSignal): Source =>
  async (before, size) => {
    const messages = await api.messages(chat.id, before, size, signal);
    return readingOf(fromServer(chat, messages), size);
  };

/** Replaces stored copies of messages that the server reports as deleted. */
async function applyDeletions(
  store: LocalStore,
  chatId: ChatId,
  page: readonly KeptMessage[],
  stored: readonly KeptMessage[],
) {
  const alive = new Set(stored.filter((row) => !row.deleted).map(({ id }) => id));
  const deleted = page.filter((message) => message.deleted && alive.has(message.id));
  if (deleted.length === 0) return;
  await withRows(chatId, async () => {
    // The chat may have been cleared meanwhile.
    const left = await Promise.all(deleted.map(({ id, seq }) => storedAt(store, chatId, id, seq)));
    await store.put(
      chatId,
      deleted.filter((_, at) => left[at]),
    );
  });
}

/** The server only has the sealed form, so a copy that this device has opened is preferred. */
const isOpenedHere = (stored: KeptMessage | undefined, message: KeptMessage) =>
  message.enc === true && !message.deleted && stored?.id === message.id && stored.secure === true;

/**
 * Merges both sources. The server's copy wins, and messages it lacks are marked `onlyHere`. Of what was
 * cleared on this device, only what a backup has brought back into the store is shown.
 */
const historyWithDevice =
  (store: LocalStore, chatId: ChatId, server: Source): Source =>
  async (before, size) => {
    const none: Reading = { messages: [], floor: 0 };
    const page = await server(before, size);
    // Not before the answer: the user may have cleared the chat meanwhile.
    const [stored, clearedThrough] = await Promise.all([
      // If the store fails, the server's page is still worth showing.
      fromStore(store, chatId)(before, size).catch(() => none),
      // A broken store must not hide the history that the server has.
      readClearedThrough(store, chatId).catch(() => 0),
    ]);
    await applyDeletions(store, chatId, page.messages, stored.messages).catch(() => {
      // The server's placeholder is shown anyway, and the next read tries again.
    });
    const here = new Map(stored.messages.map((row) => [row.seq, row]));
    const bySeq = new Map(stored.messages.map((row) => [row.seq, markedOnlyHere(row)]));
    for (const message of page.messages) {
      const kept = here.get(message.seq);
      if (!kept && message.seq <= clearedThrough) continue;
      bySeq.set(message.seq, isOpenedHere(kept, message) ? kept! : message);
    }
    // What is hidden needs no reading, so the next page begins at the next message that was restored.
    const restored = stored.messages.findLast(({ seq }) => seq < page.floor);
    const pageFloor = page.floor > clearedThrough ? page.floor : (restored?.seq ?? -1) + 1;
    // Below the higher of the two floors, one of the sources has not been read yet.
    const floor = Math.max(pageFloor, stored.floor);
    const messages = [...bySeq.values()].filter(({ seq }) => seq >= floor);
    return { messages: messages.sort((a, b) => a.seq - b.seq), floor };
  };

/** Reads on until the page is full or the source has no more. */
function fullPages(
  source: Source,
  size: number,
  removed: () => Promise<ReadonlySet<MessageId>>,
): PageReader {
  return async (before): Promise<HistoryPage> => {
    let messages: KeptMessage[] = [];
    for (let cursor = before; ; ) {
      const reading = await source(cursor, size);
      // The user may have removed messages while this page was on its way.
      const gone = await removed();
      messages = [...reading.messages, ...messages].filter(({ id }) => !gone.has(id));
      if (messages.length > size) return { messages: messages.slice(-size), end: false };
      if (reading.floor === 0) return { messages, end: true };
      if (messages.length === size) return { messages, end: false };
      cursor = reading.floor;
    }
  };
}

export interface ReaderOptions {
  api: ChatApi;
  store?: LocalStore;
  chat: Conversation;
  size: number;
  signal?: AbortSignal;
}

export function createPageReader({ api, store, chat, size, signal }: ReaderOptions): PageReader {
  const server = fromApi(api, chat, signal);
  if (!store) return fullPages(server, size, async () => new Set());
  const removed = () => goneHere(store, chat.id);
  const fromServerPages = fullPages(historyWithDevice(store, chat.id, server), size, removed);
  if (!isDeviceKept(chat)) return fromServerPages;
  const stored = fullPages(fromStore(store, chat.id), size, removed);
  return (before) => stored(before).catch(() => fromServerPages(before));
}

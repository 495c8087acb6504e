/**
 * Messages that the user removed on this device only. Their ids are remembered, so that no later
 * pull, page or search brings them back. Only a restore does, unless the message was also deleted for
 * everyone.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { parseList } from '#/base/json';
import { createSerial } from '#/base/serial';
import type { EngineState } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import type { LocalStore, MetaChanges } from '#/store/types';
import { withRows } from '#/store/withRows';

const KEPT_IDS = 1000;
const goneKey = (chatId: ChatId) => `gone:${chatId}`;
const deletedKey = (chatId: ChatId) => `deleted:${chatId}`;

type Meta = Pick<LocalStore, 'getMeta'>;

/** Only entered while holding the chat's row lock, so the two locks can't deadlock. */
const inTurn = createSerial();

/** Rejects if the store fails: after an empty answer, a removal would overwrite the stored list. */
const read = async (store: Meta, key: string): Promise<MessageId[]> =>
  parseList(await store.getMeta(key)).filter((id) => typeof id === 'string');

/** Without the list a removed message may reappear, which is better than showing no history. */
const readOrNone = async (store: Meta, key: string) =>
  new Set(await read(store, key).catch((): MessageId[] => []));

export const goneHere = (store: Meta, chatId: ChatId) => readOrNone(store, goneKey(chatId));

/** What was deleted for everyone stays noted: the user can rejoin a group and restore a backup. */
export const forgetGone = (store: Pick<LocalStore, 'setMeta'>, chatId: ChatId) =>
  store.setMeta(goneKey(chatId), null);

/** The change of the store after a restore has brought these messages back. */
export function withReturned(
  chatId: ChatId,
  gone: ReadonlySet<MessageId>,
  returned: ReadonlySet<MessageId>,
): MetaChanges {
  const ids = [...gone].filter((id) => !returned.has(id));
  if (ids.length === gone.size) return {};
  return { [goneKey(chatId)]: ids.length > 0 ? JSON.stringify(ids) : null };
}

/** Messages that were deleted for everyone. The store may have no placeholder for them. */
export const deletedForAll = (store: Meta, chatId: ChatId) => readOrNone(store, deletedKey(chatId));

/** The change of the store that notes them. The caller holds the chat's row lock. */
export async function withDeletedForAll(
  store: Meta,
  chatId: ChatId,
  ids: readonly MessageId[],
): Promise<MetaChanges> {
  if (ids.length === 0) return {};
  const before = await deletedForAll(store, chatId);
  const all = new Set([...before, ...ids]);
  if (all.size === before.size) return {};
  return { [deletedKey(chatId)]: JSON.stringify([...all].slice(-KEPT_IDS)) };
}

export async function newestStored(store: Pick<LocalStore, 'list'>, chatId: ChatId) {
  return (await store.list(chatId, 1)).at(-1);
}

/** Returns the newest remaining message. */
export async function removeOnDevice(
  store: LocalStore,
  chatId: ChatId,
  messageId: MessageId,
): Promise<KeptMessage | undefined> {
  await withRows(chatId, async () => {
    await store.removeById(chatId, messageId);
    const update = inTurn(async () => {
      const others = (await read(store, goneKey(chatId))).filter((id) => id !== messageId);
      const ids = [...others, messageId].slice(-KEPT_IDS);
      await store.setMeta(goneKey(chatId), JSON.stringify(ids));
    });
    await update.catch(() => {
      // The message itself is removed; without the note it can only reappear in a later pull.
    });
  });
  // The removal has succeeded, so a failed read only leaves the chat without a preview.
  return newestStored(store, chatId).catch(() => undefined);
}

export type GoneLists = Map<ChatId, Set<MessageId>>;

/**
 * Reads the chat's list unless it is in memory. What is in memory counts as complete, so after a failed
 * read there is no list, and the next pass tries again.
 */
export async function loadGoneList(store: Meta, chatId: ChatId, lists: GoneLists): Promise<void> {
  if (lists.has(chatId)) return;
  const ids = await read(store, goneKey(chatId)).catch(() => undefined);
  if (ids && !lists.has(chatId)) lists.set(chatId, new Set(ids));
}

/** Reads the lists that are not in memory yet. */
export async function loadGone(
  store: Meta,
  chats: readonly Conversation[],
  lists: GoneLists,
): Promise<void> {
  const missing = chats.filter((chat) => chat.last && !lists.has(chat.id));
  await Promise.all(missing.map(({ id }) => loadGoneList(store, id, lists)));
}

export type Erased = Pick<EngineState, 'goneLists' | 'clearedThrough'>;

/** Whether the chat's last message was removed or cleared on this device. */
export function isLastErased({ id, last }: Conversation, erased: Erased): boolean {
  if (!last) return false;
  const isCleared = last.seq <= (erased.clearedThrough.get(id) ?? 0);
  return isCleared || erased.goneLists.get(id)?.has(last.id) === true;
}

const marked = new WeakMap<Conversation, Conversation>();

/** The result is cached for each chat object, so that its row is not rendered again. */
export function markGone(
  chat: Conversation,
  state: Erased & Pick<EngineState, 'devicePreviews'>,
): Conversation {
  const last = chat.last;
  if (!last || last.goneHere || !isLastErased(chat, state)) return chat;
  // A backup has brought it back.
  if (state.devicePreviews.get(chat.id)?.id === last.id) return chat;
  const known = marked.get(chat) ?? { ...chat, last: { ...last, goneHere: true } };
  marked.set(chat, known);
  return known;
}

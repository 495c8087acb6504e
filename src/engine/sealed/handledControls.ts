/**
 * The hidden control messages of a chat that this device has applied or sent itself. A copy that
 * is pulled again is recognised by its id and not applied twice.
 */
import type { ChatId, MessageId } from '#/base/ids';
import type { LocalStore, MetaChanges } from '#/store/types';
import { withRows } from '#/store/withRows';

type Meta = Pick<LocalStore, 'getMeta' | 'setMeta'>;

const KEPT_IDS = 1000;
const keyOf = (chatId: ChatId) => `e2ee-ctl:${chatId}`;

async function read(store: Meta, chatId: ChatId): Promise<MessageId[]> {
  const text = await store.getMeta(keyOf(chatId));
  return text ? (JSON.parse(text) as string[]) : [];
}

export async function handledControls(store: Meta, chatId: ChatId): Promise<Set<MessageId>> {
  return new Set(await read(store, chatId));
}

/** The change of the store that adds these ids. The caller holds the chat's row lock. */
export async function withControls(
  store: Meta,
  chatId: ChatId,
  ids: readonly MessageId[],
): Promise<MetaChanges> {
  if (ids.length === 0) return {};
  const added = new Set(ids);
  const others = (await read(store, chatId)).filter((id) => !added.has(id));
  return { [keyOf(chatId)]: JSON.stringify([...others, ...added].slice(-KEPT_IDS)) };
}

/** For callers that hold the chat's row lock. */
export async function addControls(store: Meta, chatId: ChatId, ids: readonly MessageId[]) {
  const changes = Object.entries(await withControls(store, chatId, ids));
  for (const [key, value] of changes) await store.setMeta(key, value);
}

export const rememberControls = (store: Meta, chatId: ChatId, ids: readonly MessageId[]) =>
  withRows(chatId, () => addControls(store, chatId, ids));

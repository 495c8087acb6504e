/**
 * Replaces stored messages by "deleted" placeholders. That takes two writes: removing the message
 * with its media, then storing the placeholder. The placeholders are saved as pending first, so
 * that the next try can finish the job after a store failure or a crash between the two.
 */
import type { ChatId } from '#/base/ids';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { clearedKey, readClearedThrough } from './checkpoints';
import { goneHere } from './goneHere';

export const pendingPlaceholdersKey = (chatId: ChatId) => `placeholders:${chatId}`;

/** The placeholder for a deleted message. */
export function deletedCopy(message: KeptMessage): KeptMessage {
  const { id, conversationId, seq, senderId, createdAt } = message;
  const kept: KeptMessage = {
    id,
    conversationId,
    seq,
    senderId,
    createdAt,
    kind: 'text',
    body: '',
    deleted: true,
  };
  return message.enc ? { ...kept, enc: true, secure: true } : kept;
}

/** Leaves out the messages that were cleared or removed from this device since the last try. */
async function stillWanted(store: LocalStore, chatId: ChatId, pending: KeptMessage[]) {
  const clearedForAll = Number(await store.getMeta(clearedKey(chatId))) || 0;
  const cleared = Math.max(clearedForAll, await readClearedThrough(store, chatId));
  const gone = await goneHere(store, chatId);
  return pending.filter(({ id, seq }) => seq > cleared && !gone.has(id));
}

/** Also stores the placeholders that an earlier try left pending. The caller holds the row lock. */
export async function storePlaceholders(
  store: LocalStore,
  chatId: ChatId,
  added: readonly KeptMessage[] = [],
): Promise<void> {
  const key = pendingPlaceholdersKey(chatId);
  const saved = await store.getMeta(key);
  if (saved === null && added.length === 0) return;
  const earlier = saved === null ? [] : await stillWanted(store, chatId, JSON.parse(saved));
  const placeholders = [...new Map([...earlier, ...added].map((row) => [row.id, row])).values()];
  if (added.length > 0) await store.setMeta(key, JSON.stringify(placeholders));
  for (const { id } of placeholders) await store.removeById(chatId, id);
  if (placeholders.length > 0) await store.put(chatId, placeholders);
  await store.setMeta(key, null);
}

export const finishPlaceholders = (store: LocalStore, chatId: ChatId) =>
  withRows(chatId, () => storePlaceholders(store, chatId));

/**
 * The checkpoints that the store keeps for every chat: how far this device has pulled the history,
 * and how far it was cleared. Messages at or below a clear point are never stored again.
 */
import type { ChatId } from '#/base/ids';
import type { LocalStore } from '#/store/types';

type Meta = Pick<LocalStore, 'getMeta' | 'setMeta' | 'maxSeq'>;

export const fetchedKey = (chatId: ChatId) => `fetched:${chatId}`;
/** The last clear point from the server that the store has applied. */
export const clearedKey = (chatId: ChatId) => `cleared:${chatId}`;
export const clearedThroughKey = (chatId: ChatId) => `cleared-through:${chatId}`;

function asSeq(text: string | null): number | undefined {
  if (text === null || text.trim() === '') return undefined;
  const seq = Number(text);
  return Number.isSafeInteger(seq) && seq >= 0 ? seq : undefined;
}

export async function readClearedThrough(
  store: Pick<Meta, 'getMeta'>,
  chatId: ChatId,
): Promise<number> {
  const text = await store.getMeta(clearedThroughKey(chatId));
  const seq = text === null ? 0 : asSeq(text);
  // Guessing here would bring cleared messages back.
  if (seq === undefined) throw new Error('invalid local clear checkpoint');
  return seq;
}

/**
 * Without a checkpoint, the newest stored or cleared message counts. That is saved at once: an own
 * message may be stored next, while those before it have not been pulled.
 */
async function firstFetched(store: Meta, chatId: ChatId, cleared: number): Promise<number> {
  const seq = Math.max(await store.maxSeq(chatId), cleared);
  await store.setMeta(fetchedKey(chatId), String(seq));
  return seq;
}

export async function readFetched(store: Meta, chatId: ChatId): Promise<number> {
  const [text, cleared] = await Promise.all([
    store.getMeta(fetchedKey(chatId)),
    readClearedThrough(store, chatId),
  ]);
  return asSeq(text) ?? firstFetched(store, chatId, cleared);
}

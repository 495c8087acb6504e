/** How far this device has pulled each chat: read from the store once, then kept in memory. */

import type { ChatId } from '#/base/ids';
import type { Engine } from '#/engine/types';
import type { LocalStore } from '#/store/types';
import { fetchedKey, readFetched } from './checkpoints';

const reading = new WeakMap<LocalStore, Map<ChatId, Promise<number>>>();

export async function fetchedOf(
  engine: Engine,
  store: LocalStore,
  chatId: ChatId,
): Promise<number> {
  const known = engine.state.fetchedSeq.get(chatId);
  if (known !== undefined) return known;
  const reads = reading.get(store) ?? new Map<ChatId, Promise<number>>();
  reading.set(store, reads);
  const read = reads.get(chatId) ?? readFetched(store, chatId).finally(() => reads.delete(chatId));
  reads.set(chatId, read);
  const seq = await read;
  const { fetchedSeq } = engine.state;
  if (!fetchedSeq.has(chatId)) fetchedSeq.set(chatId, seq);
  return fetchedSeq.get(chatId)!;
}

/** Updates the checkpoint in memory at once, and in the store in the background. */
export function setFetched(engine: Engine, store: LocalStore, chatId: ChatId, seq: number): void {
  engine.state.fetchedSeq.set(chatId, seq);
  void store.setMeta(fetchedKey(chatId), String(seq)).catch(() => {
    // If the checkpoint is lost, the next start only pulls these messages once more.
  });
}

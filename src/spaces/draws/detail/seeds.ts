/**
 * Keeps a draw's secret seed on this device between the lock and the reveal. The seed is stored
 * before the lock is sent, because a locked draw without its seed can never be drawn.
 */
import type { ChatId } from '#/base/ids';
import type { Meta } from '#/engine/device/storedList';
import { commitOf, lockDraw, revealDraw } from '#/spaces/core/draws/commitment';
import type { Draw } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';

export interface SeedContext {
  store: Meta | undefined;
  chatId: ChatId;
  draw: Draw;
  send: Put;
}

export const seedKey = (chatId: ChatId, drawId: string) => `draw-seed:${chatId}:${drawId}`;

export async function lockWithSeed(
  { store, chatId, draw, send }: SeedContext,
  names: readonly string[],
  solo: boolean,
): Promise<void> {
  if (!store) throw new Error('no store for the seed');
  const key = seedKey(chatId, draw.id);
  // A stored seed is never replaced: it may belong to an earlier lock that takes effect first.
  const earlier = (await store.getMeta(key)) ?? undefined;
  const { built, seed } = lockDraw(draw.id, names, earlier, solo);
  await store.setMeta(key, seed);
  if (!send(() => built) && !earlier) await store.setMeta(key, null);
}

/** False, with nothing sent, when this device doesn't hold the seed of the lock. */
export async function revealSeed({ store, chatId, draw, send }: SeedContext): Promise<boolean> {
  const seed = await store?.getMeta(seedKey(chatId, draw.id));
  if (!seed || commitOf(seed) !== draw.commit) return false;
  send(() => revealDraw(draw.id, seed));
  return true;
}

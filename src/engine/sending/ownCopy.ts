/**
 * Keeps the sender's own copy of an accepted message where the chat keeps its history on devices.
 * Of an encrypted one this copy is the only one that can be read, so it is kept in any case: right
 * after encryption was turned on, the chat's history still lies with the server.
 */
import type { Check } from '#/crypto/types';
import { storeFailed } from '#/engine/chatErrors';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { fetchedOf, setFetched } from '#/engine/device/fetched';
import { goneHere } from '#/engine/device/goneHere';
import { storedAt } from '#/engine/reactions/storedReactions';
import { isDeviceKept } from '#/engine/sync/keptView';
import type { Engine, ReadMedia } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';

/** Nothing is written of what was removed or cleared meanwhile, here or for everybody. */
const unlessRemoved = <T>(
  { state }: Engine,
  store: LocalStore,
  { id, seq, conversationId }: KeptMessage,
  write: () => Promise<T>,
  check: Check,
) =>
  withRows(conversationId, async () => {
    const here = await readClearedThrough(store, conversationId);
    const gone = await goneHere(store, conversationId);
    check();
    const cleared = Math.max(here, state.knownChats.get(conversationId)?.clearedSeq ?? 0);
    return seq > cleared && !gone.has(id) ? write() : undefined;
  });

/**
 * When the answer to an earlier try got lost, the message may have been pulled since: as a blank, on
 * which others have reacted, or in full, and then what stands here is newer than the answer.
 */
async function putOwn(store: LocalStore, message: KeptMessage): Promise<KeptMessage> {
  const { id, seq, conversationId } = message;
  const stored = await storedAt(store, conversationId, id, seq);
  const isBlank = stored?.enc && !stored.secure && !stored.deleted;
  if (stored && !isBlank) return stored;
  const { reactions, unopened } = stored ?? message;
  const own = { ...message, ...(reactions && { reactions }), ...(unopened && { unopened }) };
  await store.put(conversationId, [own]);
  return own;
}

async function keep(
  engine: Engine,
  chatId: string,
  message: KeptMessage,
  check: Check,
  readMedia?: ReadMedia,
): Promise<void> {
  check();
  const store = engine.input.local;
  const isWanted = message.secure || isDeviceKept(engine.state.knownChats.get(chatId));
  if (!store || !isWanted) return;
  const fetched = await fetchedOf(engine, store, chatId);
  const own = await unlessRemoved(engine, store, message, () => putOwn(store, message), check);
  check();
  if (!own) return;
  if (readMedia && message.media && !own.deleted) {
    const { seq, createdAt } = message;
    const mediaId = message.media.id;
    const content = await readMedia();
    const write = async () => {
      if (content) await store.putMedia(chatId, { mediaId, seq, createdAt, ...content });
    };
    await unlessRemoved(engine, store, message, write, check);
  }
  const cleared = await readClearedThrough(store, chatId);
  check();
  if (own.seq <= cleared) return;
  const { state } = engine;
  const preview = state.devicePreviews.get(chatId);
  if (!preview || preview.seq <= own.seq) state.devicePreviews.set(chatId, own);
  // Spares the next pull, which would bring the message back without its text.
  if (own.seq === fetched + 1 && (state.fetchedSeq.get(chatId) ?? 0) < own.seq) {
    setFetched(engine, store, chatId, own.seq);
  }
  state.loadedRev.delete(chatId);
}

/** A store that fails is a passing trouble: the next attempt finds the message accepted. */
export const keepOwnCopy = (...args: Parameters<typeof keep>): Promise<void> =>
  keep(...args).catch(storeFailed);

/**
 * Stores the sender's own copy of an accepted message in device-kept chats. The copy of a sealed
 * message is always stored, even before the chat has switched to device storage, because it is the
 * only one that this device can read.
 */
import type { ChatId } from '#/base/ids';
import type { Check } from '#/crypto/types';
import { storeFailed } from '#/engine/chatErrors';
import { readClearedThrough } from '#/engine/device/checkpoints';
import { fetchedOf, setFetched } from '#/engine/device/fetched';
import { goneHere } from '#/engine/device/goneHere';
import { setDevicePreview } from '#/engine/engineState';
import { storedAt } from '#/engine/reactions/storedReactions';
import { isDeviceKept } from '#/engine/sync/keptView';
import type { Engine, ReadMedia } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';

/** Skips the write if the message was removed or cleared meanwhile, locally or for everyone. */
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
 * If the answer to an earlier attempt got lost, the message may have been pulled since. A readable
 * stored copy is newer than the answer and is kept. An unreadable one is replaced, but keeps its
 * reactions.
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
  chatId: ChatId,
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
  if (!preview || preview.seq <= own.seq) setDevicePreview(state, chatId, own);
  // Skips this message in the next pull, which would return it without its text.
  if (own.seq === fetched + 1 && (state.fetchedSeq.get(chatId) ?? 0) < own.seq) {
    setFetched(engine, store, chatId, own.seq);
  }
  state.outdated.historyChanged(chatId);
}

/** A store failure is retried: the next attempt posts the same id and gets the same answer. */
export const keepOwnCopy = (...args: Parameters<typeof keep>): Promise<void> =>
  keep(...args).catch(storeFailed);

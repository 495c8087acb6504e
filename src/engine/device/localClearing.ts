/**
 * Removing messages and chats from this device only. The server is not involved, and later pulls
 * don't bring them back.
 */
import { isAbortError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { dropHistoryState, setDevicePreview } from '#/engine/engineState';
import { changeLoaded } from '#/engine/history/historyPaging';
import { dropSharedHistory } from '#/engine/history/sharedHistory';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { AccountWork, OutboxItem, SendProgress } from '#/engine/queues.types';
import { isAwaitingServer, withMessages } from '#/engine/rows';
import { lastSeqOf, setSendStatus } from '#/engine/sending/ownRows';
import { SAVED_CLEARED } from '#/engine/sync/firstPaint';
import { isDeviceKept } from '#/engine/sync/keptView';
import { withoutLocalMessage } from '#/engine/sync/mergeChats';
import { setRemoved } from '#/engine/sync/removedGroups';
import { withoutErased } from '#/engine/sync/savedList';
import type { Engine } from '#/engine/types';
import type { ChatRow, KeptMessage } from '#/model/records';
import { withRows } from '#/store/withRows';
import { clearedKey, clearedThroughKey, readClearedThrough } from './checkpoints';
import { dropCaches, forgetChat } from './forgetChat';
import { loadGoneList, newestStored, removeOnDevice } from './goneHere';

type LocalClearing = Pick<
  ChatOperations,
  'removeLocal' | 'clearLocal' | 'forgetRemoved' | 'reloadLocal'
>;

/** Resolves without doing anything more once the account has changed. */
async function withWork(engine: Engine, run: (work: AccountWork) => Promise<void>) {
  const work = engine.captureAccountWork();
  if (!work) return;
  try {
    await run(work);
  } catch (error) {
    if (!isAbortError(error)) throw error;
  }
}

/** The lists that are saved for the next start hold the last message of each chat. */
async function eraseSaved(engine: Engine, chatId: ChatId) {
  const { removedChats } = engine.state;
  const chat = removedChats.get(chatId);
  const kept = chat && withoutErased(chat, engine.state);
  // The notice of how the user came to leave a group stays.
  if (kept && kept !== chat && chat.last?.kind !== 'system') {
    await setRemoved(engine, new Map(removedChats).set(chatId, kept));
  }
  await engine.eraseSaved(chatId);
}

async function removeLocal(
  engine: Engine,
  work: AccountWork,
  chatId: ChatId,
  messageId: MessageId,
) {
  const { state, parts, input } = engine;
  void input.api.clearMediaCache();
  const newest = await parts.holds.holdDuring(messageId, async () => {
    await work.outbox.discard(messageId);
    work.check();
    const remaining = work.store && (await removeOnDevice(work.store, chatId, messageId));
    work.check();
    // Not before: if the storage is full, an unsent message must keep its place and its file.
    parts.files.discard(messageId);
    parts.holds.drop(messageId);
    return remaining;
  });
  if (work.store) await loadGoneList(work.store, chatId, state.goneLists);
  work.check();
  state.goneLists.get(chatId)?.add(messageId);
  await eraseSaved(engine, chatId);
  work.check();
  changeLoaded(state.historyPages, chatId, messageId, () => undefined);
  const chat = state.knownChats.get(chatId);
  const last = chat?.last ?? newest;
  const known = chat && last ? { ...chat, last } : chat;
  const remove = (row: ChatRow) => withoutLocalMessage(row, messageId, known, work.me);
  engine.showChange(`${messageId}/removed`, chatId, remove).answered();
  if (newest) state.devicePreviews.set(chatId, newest);
  else state.devicePreviews.delete(chatId);
  state.outdated.historyChanged(chatId);
  state.outdated.rowsChanged();
}

/** Deletes the stored messages and returns the sequence number up to which the chat is cleared. */
async function clearStored(engine: Engine, work: AccountWork, chatId: ChatId, from: number) {
  const { store } = work;
  if (!store) return { through: from, newest: undefined };
  return withRows(chatId, async () => {
    work.check();
    const newest = await newestStored(store, chatId);
    const through = Math.max(
      from,
      engine.state.knownChats.get(chatId)?.lastSeq ?? 0,
      newest?.seq ?? 0,
      await readClearedThrough(store, chatId),
    );
    work.check();
    await dropSharedHistory(store, chatId);
    // What was not pulled yet is still pulled, though not stored: until then the server keeps its copy.
    await store.clear(chatId, { [clearedThroughKey(chatId)]: String(through) });
    return { through, newest };
  });
}

/**
 * Saves the time of the newest message, so that the cleared chat keeps its position in the list.
 */
async function rememberActivity(
  engine: Engine,
  work: AccountWork,
  chatId: ChatId,
  newest?: KeptMessage,
) {
  const { clearedActivity } = engine.state;
  const known = clearedActivity.get(chatId);
  const at = newest?.createdAt;
  if (!at || (known && Date.parse(at) <= Date.parse(known))) return;
  clearedActivity.set(chatId, at);
  const text = JSON.stringify(Object.fromEntries(clearedActivity));
  await work.store?.setMeta(SAVED_CLEARED, text).catch(() => {
    // Only the chat's position in the list after a restart depends on this.
  });
}

const NOT_SENDING: SendProgress = { state: undefined, resends: undefined, pause: undefined };

/** The chat could not be cleared, so its unsent texts still go out. */
function keepUnsent(
  engine: Engine,
  { outbox }: AccountWork,
  chatId: ChatId,
  items: readonly OutboxItem[],
) {
  for (const item of items) {
    outbox.add({ ...item, ...NOT_SENDING }).catch(() => {
      // It is in memory again, and every pass tries to save it.
    });
  }
  // Those that the server has refused keep their mark.
  const ids = items.flatMap(({ id, rejected }) => (rejected ? [] : id));
  setSendStatus(engine, chatId, ids, 'failed');
}

/** What was written or arrived since the clearing began stays. */
const withoutCleared = (through: number, unsent: ReadonlySet<MessageId>) => (row: ChatRow) =>
  withMessages(
    row,
    row.messages.filter(({ id, seq }) => (seq === undefined ? !unsent.has(id) : seq > through)),
  );

async function clearLocal(engine: Engine, work: AccountWork, chatId: ChatId) {
  const { state, input } = engine;
  const items = work.outbox.entries().filter((entry) => entry.chatId === chatId);
  const unsent = new Set(items.map(({ id }) => id));
  // A message that was deleted before it was sent has left the outbox, but not its row.
  engine.changeChat(chatId, (row) => {
    for (const message of row.messages) if (isAwaitingServer(message)) unsent.add(message.id);
    return row;
  });
  void input.api.clearMediaCache();
  // First, or unsent texts would still be sent if the app ended in between.
  await work.outbox.dropChat(chatId).catch(() => {
    // Without room to save it, every pass tries again.
  });
  work.check();
  const shown = state.devicePreviews.get(chatId);
  const from = lastSeqOf(engine, chatId) ?? 0;
  const { through, newest } = await clearStored(engine, work, chatId, from).catch((error) => {
    if (work.valid()) keepUnsent(engine, work, chatId, items);
    throw error;
  });
  work.check();
  state.clearedThrough.set(chatId, through);
  const last = [shown, newest, state.knownChats.get(chatId)?.last].reduce((top, message) =>
    message && (!top || message.seq > top.seq) ? message : top,
  );
  await rememberActivity(engine, work, chatId, last);
  work.check();
  await eraseSaved(engine, chatId);
  work.check();
  dropCaches(engine, chatId, unsent);
  if (through > 0) {
    work.reads.mark(chatId, through);
    engine.kickPass(chatId);
  }
  engine.changeChat(chatId, (row) => ({ ...row, unread: 0 }));
  engine.showChange(`${chatId}/cleared`, chatId, withoutCleared(through, unsent)).answered();
  await work.box?.dropChat(chatId);
}

/**
 * Drops what is cached of the chat's history, but keeps how far it was pulled: without that, a
 * restore that starts before the next pass would skip every message.
 */
async function rereadStored({ state }: Engine, work: AccountWork, chatId: ChatId) {
  const store = isDeviceKept(state.knownChats.get(chatId)) ? work.store : undefined;
  // If the store can't be read now, the next pass reads both the preview and the checkpoint.
  const stored = await store?.list(chatId, 1).catch(() => undefined);
  work.check();
  const fetched = state.fetchedSeq.get(chatId);
  dropHistoryState(state, chatId);
  if (!stored || fetched === undefined) return;
  state.fetchedSeq.set(chatId, fetched);
  setDevicePreview(state, chatId, stored.at(-1));
}

async function reloadLocal(engine: Engine, work: AccountWork, chatIds: ChatId[]) {
  const { state } = engine;
  for (const chatId of new Set(chatIds)) {
    // "0" makes the next pass apply the server's clear point to what was restored.
    await work.store?.setMeta(clearedKey(chatId), '0').catch(() => {
      // The backup is restored anyway; at worst, cleared messages in it stay visible.
    });
    state.goneLists.delete(chatId);
    if (work.store) await loadGoneList(work.store, chatId, state.goneLists);
    work.check();
    await rereadStored(engine, work, chatId);
    state.appliedClear.delete(chatId);
  }
  state.outdated.rowsChanged();
  engine.kickPass();
  await engine.rewriteSaved();
}

export function createLocalClearing(engine: Engine): LocalClearing {
  return {
    removeLocal: (chatId, id) => withWork(engine, (work) => removeLocal(engine, work, chatId, id)),
    clearLocal: (chatId) =>
      withWork(engine, (work) =>
        engine.parts.holds.holdDuring(chatId, () => clearLocal(engine, work, chatId)),
      ),
    reloadLocal: (chatIds) => withWork(engine, (work) => reloadLocal(engine, work, chatIds)),
    forgetRemoved: (chatId) =>
      withWork(engine, async (work) => {
        void engine.input.api.clearMediaCache();
        await forgetChat(engine, work, chatId, false);
      }),
  };
}

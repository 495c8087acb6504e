/** Removes stored messages that were cleared elsewhere or are older than the chat's retention time. */

import type { ChatId } from '#/base/ids';
import { isWaiting, waitFor } from '#/base/wait';
import { setDevicePreview } from '#/engine/engineState';
import { readGroupHistory } from '#/engine/history/sharedHistory';
import { withMessages, withRow } from '#/engine/rows';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { retentionMs } from '#/model/chats/retention';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { clearedKey } from './checkpoints';
import { newestStored } from './goneHere';

const PRUNE_EVERY_MS = 120_000;

export const needsClear = (engine: Engine, { id, clearedSeq = 0 }: Conversation) =>
  clearedSeq > 0 && engine.state.appliedClear.get(id) !== clearedSeq;

async function removeThrough(store: LocalStore, chatId: ChatId, clearedSeq: number) {
  // Usually everything is cleared. One call is then much faster than thousands of removals.
  if ((await store.maxSeq(chatId)) <= clearedSeq) return store.clear(chatId);
  for (const { id, seq } of await store.list(chatId)) {
    if (seq <= clearedSeq) await store.removeById(chatId, id);
  }
}

function withoutCleared(row: ChatRow, clearedSeq: number): ChatRow {
  const left = row.messages.filter(({ seq }) => seq === undefined || seq > clearedSeq);
  return left.length === row.messages.length ? row : withMessages(row, left);
}

/** Applies a clear that was made on another device or by another member. */
export async function applyClear(engine: Engine, store: LocalStore, chat: Conversation) {
  const { id, clearedSeq = 0 } = chat;
  const { api, setChats } = engine.input;
  await readGroupHistory(store, chat, api.serverNow() ?? 0);
  const applied = Number(await store.getMeta(clearedKey(id))) || 0;
  if (applied < clearedSeq) {
    await withRows(id, () => removeThrough(store, id, clearedSeq));
    await store.setMeta(clearedKey(id), String(clearedSeq));
    setDevicePreview(engine.state, id, await newestStored(store, id));
    engine.state.historyPages.delete(id);
    setChats((rows) => withRow(rows, id, (row) => withoutCleared(row, clearedSeq)));
  }
  engine.state.appliedClear.set(id, clearedSeq);
}

/**
 * Passes don't read older pages again, and they keep the rows of a chat that has no last message, which
 * may just not be known yet. So both are checked here.
 */
function hideExpired({ state, input }: Engine, chatId: ChatId, limit: number) {
  const isLeft = ({ createdAt }: KeptMessage) => Date.parse(createdAt) >= limit;
  const cache = state.historyPages.get(chatId);
  if (cache) {
    const [msgs, recent] = [cache.msgs.filter(isLeft), cache.recent.filter(isLeft)];
    state.historyPages.set(chatId, { ...cache, msgs, recent });
  }
  input.setChats((rows) =>
    withRow(rows, chatId, (row) => {
      const isExpired = ({ at }: MessageRow) => at !== undefined && at < limit;
      const seq = row.messages.findLast(isExpired)?.seq;
      return seq === undefined ? row : withoutCleared(row, seq);
    }),
  );
}

/** Uses the server's clock, so that a wrong date on the device deletes nothing. */
async function pruneDevice(engine: Engine, store: LocalStore, chat: Conversation) {
  const now = engine.input.api.serverNow();
  if (now === null) return;
  const limit = now - retentionMs(chat);
  hideExpired(engine, chat.id, limit);
  await readGroupHistory(store, chat, now);
  const before = new Date(limit).toISOString();
  const removed = await withRows(chat.id, () => store.pruneBefore(chat.id, before));
  if (removed === 0) return;
  setDevicePreview(engine.state, chat.id, await newestStored(store, chat.id));
}

export const isPruneDue = (run: SyncRun, chat: Conversation) =>
  retentionMs(chat) > 0 && !isWaiting(run.pruneGaps.get(chat.id));

export async function pruneIfDue(
  engine: Engine,
  run: SyncRun,
  store: LocalStore,
  chat: Conversation,
): Promise<void> {
  if (!isPruneDue(run, chat)) return;
  run.pruneGaps.set(chat.id, waitFor(PRUNE_EVERY_MS));
  await pruneDevice(engine, store, chat).catch(() => {
    // Pruning is tried again in two minutes, and must not hold up the other chats.
  });
}

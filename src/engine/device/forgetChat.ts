/**
 * Removes everything this device holds of a chat: messages, media, queue entries and caches. A
 * group that the user was removed from can keep its row with the exit notice.
 */

import type { ChatId, MessageId } from '#/base/ids';
import { dropSharedHistory } from '#/engine/history/sharedHistory';
import type { AccountWork } from '#/engine/queues.types';
import { setRemoved } from '#/engine/sync/removedGroups';
import type { Engine } from '#/engine/types';
import type { ChatRow, Conversation } from '#/model/records';
import { withRows } from '#/store/withRows';
import { fetchedKey } from './checkpoints';
import { forgetGone } from './goneHere';

/** Drops what is cached of a chat's history, and cancels all of its unsent files, or only these. */
export function dropCaches(engine: Engine, chatId: ChatId, files?: ReadonlySet<MessageId>) {
  const { state, parts } = engine;
  parts.files.releaseChat(chatId, files);
  state.devicePreviews.delete(chatId);
  state.historyPages.delete(chatId);
  state.outdated.historyChanged(chatId);
}

async function forgetRemovedGroup(engine: Engine, chatId: ChatId, keepRow: boolean) {
  const { removedChats } = engine.state;
  const chat = removedChats.get(chatId);
  if (!chat) return;
  const next = new Map(removedChats);
  if (keepRow) {
    const { last, ...rest } = chat;
    const kept: Conversation = last?.kind === 'system' ? chat : rest;
    next.set(chatId, kept);
  } else next.delete(chatId);
  await setRemoved(engine, next);
}

export async function forgetChat(
  engine: Engine,
  work: AccountWork,
  chatId: ChatId,
  keepRow: boolean,
): Promise<void> {
  const { store } = work;
  if (store) {
    await dropSharedHistory(store, chatId);
    await withRows(chatId, () => store.clear(chatId, { [fetchedKey(chatId)]: null }));
    await forgetGone(store, chatId).catch(() => {
      // A leftover list only hides messages that the user had removed anyway.
    });
    work.check();
  }
  await work.outbox.dropChat(chatId);
  work.check();
  await work.box?.dropChat(chatId);
  work.check();
  await work.schedule?.dropChat(chatId);
  await engine.parts.scheduling.refresh(work.valid);
  work.check();
  await forgetRemovedGroup(engine, chatId, keepRow);
  work.check();
  engine.state.fetchedSeq.delete(chatId);
  engine.state.goneLists.delete(chatId);
  dropCaches(engine, chatId);
  if (keepRow) {
    const clear = (row: ChatRow) => ({ ...row, messages: [], unread: 0 });
    engine.showChange(`${chatId}/cleared`, chatId, clear).answered();
  } else engine.input.setChats((rows) => rows.filter(({ id }) => id !== chatId));
}

/**
 * What opening a chat does: its stored history stands there at once, and its newest page is read
 * afresh, so that paging starts anew with every visit.
 */

import { unloadedChat, withRow } from '#/engine/rows';
import { isDeviceKept } from '#/engine/sync/keptView';
import { withStored } from '#/engine/sync/mergeChats';
import type { Engine } from '#/engine/types';

const STORED_MESSAGES = 100;

/** A chat that was visited before keeps nothing of that visit but its newest messages. */
export function unloadReopened(engine: Engine, chatId: string) {
  const { state, input } = engine;
  const removed = state.removedChats.get(chatId);
  const isKnown = state.knownChats.has(chatId) || (input.local && isDeviceKept(removed));
  if (!isKnown) return;
  state.historyPages.delete(chatId);
  state.loadedRev.delete(chatId);
  input.setChats((rows) => withRow(rows, chatId, (row) => (row.live ? unloadedChat(row) : row)));
}

export async function showStoredHistory(engine: Engine, chatId: string): Promise<void> {
  const { state, input } = engine;
  const { local: store, meId } = input;
  const chat = state.knownChats.get(chatId);
  const isMissing = chat && isDeviceKept(chat) && !state.loadedRev.has(chatId);
  if (!store || !meId || !isMissing || chat.kind === 'space') return;
  const stored = await store.list(chatId, STORED_MESSAGES).catch(() => []);
  const isOpen = engine.input.activeId === chatId && engine.live;
  if (!isOpen || stored.length === 0 || engine.state.loadedRev.has(chatId)) return;
  engine.input.setChats((rows) =>
    withRow(rows, chatId, (row) =>
      row.live && !row.loadedSeq ? withStored(row, stored, meId, chat) : row,
    ),
  );
}

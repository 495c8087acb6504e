/**
 * When a chat is opened, its stored history is shown at once and its newest page is reloaded, so
 * that paging starts over with every visit.
 */

import { unloadedChat, withRow } from '#/engine/rows';
import { isDeviceKept } from '#/engine/sync/keptView';
import { withStored } from '#/engine/sync/mergeChats';
import type { Engine } from '#/engine/types';
import { storedHistory } from './historyPaging';

const STORED_MESSAGES = 100;

/** Drops the older pages of an earlier visit and keeps only the newest messages. */
export function unloadReopened(engine: Engine, chatId: string) {
  const { state, input } = engine;
  const removed = state.removedChats.get(chatId);
  const isKnown = state.knownChats.has(chatId) || (input.local && isDeviceKept(removed));
  if (!isKnown) return;
  state.historyPages.delete(chatId);
  state.loadedRev.delete(chatId);
  input.setChats((rows) => withRow(rows, chatId, (row) => (row.live ? unloadedChat(row) : row)));
}

/**
 * An early view: the pass that follows reads the chat again. While offline there is none, so this
 * also makes the older pages available.
 */
export async function showStoredHistory(engine: Engine, chatId: string): Promise<void> {
  const { state, input } = engine;
  const { local: store, meId } = input;
  const chat = state.knownChats.get(chatId);
  const isRead = () => engine.state.loadedRev.has(chatId) || engine.state.historyPages.has(chatId);
  const isMissing = chat && isDeviceKept(chat) && !isRead();
  if (!store || !meId || !isMissing || chat.kind === 'space') return;
  // The pass handles failures.
  const stored = await store.list(chatId, STORED_MESSAGES).catch(() => []);
  const isOpen = engine.input.activeId === chatId && engine.live;
  if (!isOpen || stored.length === 0 || isRead()) return;
  const cache = storedHistory(stored, STORED_MESSAGES);
  engine.state.historyPages.set(chatId, cache);
  const history = { loadedSeq: chat.rev, hasOlder: !cache.exhausted };
  engine.input.setChats((rows) =>
    withRow(rows, chatId, (row) =>
      row.live ? { ...withStored(row, stored, meId, chat), ...history } : row,
    ),
  );
}

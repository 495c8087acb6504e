/**
 * When a chat is opened, its stored history is shown at once and its newest page is reloaded, so
 * that paging starts over with every visit.
 */

import type { ChatId } from '#/base/ids';
import { unloadedChat, withRow } from '#/engine/rows';
import { isDeviceKept } from '#/engine/sync/keptView';
import { withStored } from '#/engine/sync/mergeMessages';
import type { Engine } from '#/engine/types';
import type { ChatRow, MessageRow } from '#/model/records';
import { emptyHistory, loadedMessages, reloadHistory } from './historyPaging';
import { createPageReader } from './historyReader';

const STORED_MESSAGES = 100;

/**
 * Drops the older pages of an earlier visit. Of a chat that was closed only for a while, all messages
 * stay readable until its newest page is read, because the connection may just have been lost.
 */
export function unloadReopened(engine: Engine, chatId: ChatId, wasOpenLast: boolean) {
  const { state, input } = engine;
  const removed = state.removedChats.get(chatId);
  const isKnown = state.knownChats.has(chatId) || (input.local && isDeviceKept(removed));
  if (!isKnown) return;
  state.historyPages.delete(chatId);
  state.outdated.historyChanged(chatId);
  const unload = (row: ChatRow) =>
    wasOpenLast ? { ...row, loadedSeq: 0, hasOlder: false } : unloadedChat(row);
  input.setChats((rows) => withRow(rows, chatId, (row) => (row.live ? unload(row) : row)));
}

/**
 * Without a connection the history can't be reloaded, so what was loaded earlier stays. If newer
 * messages are missing in it, it no longer counts as loaded, and the screen says so.
 */
export function checkReopened({ state, input }: Engine, chatId: ChatId) {
  const chat = state.knownChats.get(chatId);
  const cache = state.historyPages.get(chatId);
  if (!chat || !cache || (input.local && isDeviceKept(chat))) return;
  const top = loadedMessages(cache).at(-1)?.seq ?? 0;
  const isNewer = ({ seq = 0 }: MessageRow) => seq > top;
  input.setChats((rows) =>
    withRow(rows, chatId, (row) =>
      row.messages.filter(isNewer).length < chat.lastSeq - top ? { ...row, loadedSeq: 0 } : row,
    ),
  );
}

/**
 * An early view: the pass that follows reads the chat again. While offline there is none, so this
 * also makes the older pages available.
 */
export async function showStoredHistory(engine: Engine, chatId: ChatId): Promise<void> {
  const { state, input } = engine;
  const { api, local: store, meId } = input;
  const chat = state.knownChats.get(chatId);
  const isMissing = chat && isDeviceKept(chat) && !state.outdated.hasHistory(chatId);
  if (!store || !meId || !isMissing || chat.kind === 'space') return;
  const read = createPageReader({ api, store, chat, size: STORED_MESSAGES });
  const latest = () => engine.state.historyPages.get(chatId) ?? emptyHistory;
  // The pass handles failures.
  const cache = await reloadHistory(latest, read).catch(() => emptyHistory);
  const isOpen = engine.input.activeId === chatId && engine.live;
  if (!isOpen || cache.recent.length === 0 || engine.state.outdated.hasHistory(chatId)) return;
  engine.state.historyPages.set(chatId, cache);
  const history = { loadedSeq: chat.rev, hasOlder: !cache.exhausted };
  engine.input.setChats((rows) => {
    const next = withRow(rows, chatId, (row) =>
      row.live ? { ...withStored(row, loadedMessages(cache), meId, chat), ...history } : row,
    );
    return engine.state.unanswered.layOver(next, rows);
  });
}

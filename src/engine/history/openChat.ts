/**
 * When a chat is opened, its stored history is shown at once and its newest page is reloaded, so
 * that paging starts over with every visit.
 */

import { unloadedChat, withRow } from '#/engine/rows';
import { isDeviceKept } from '#/engine/sync/keptView';
import { withNewestStored } from '#/engine/sync/mergeChats';
import type { Engine } from '#/engine/types';
import type { MessageRow } from '#/model/records';
import { loadedMessages } from './historyPaging';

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
 * Without a connection the history can't be reloaded, so what was loaded earlier stays. If newer
 * messages are missing in it, it no longer counts as loaded, and the screen says so.
 */
export function checkReopened({ state, input }: Engine, chatId: string) {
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

export async function showStoredHistory(engine: Engine, chatId: string): Promise<void> {
  const { state, input } = engine;
  const { local: store, meId } = input;
  const chat = state.knownChats.get(chatId);
  const isMissing = chat && isDeviceKept(chat) && !state.loadedRev.has(chatId);
  if (!store || !meId || !isMissing || chat.kind === 'space') return;
  // This is only an early view: the pass that follows reads the chat and handles failures.
  const stored = await store.list(chatId, STORED_MESSAGES).catch(() => []);
  const isOpen = engine.input.activeId === chatId && engine.live;
  if (!isOpen || stored.length === 0 || engine.state.loadedRev.has(chatId)) return;
  engine.input.setChats((rows) =>
    withRow(rows, chatId, (row) => (row.live ? withNewestStored(row, stored, meId, chat) : row)),
  );
}

/** Creates the engine's shared state, and holds the updates that touch several of its tables. */
import type { ChatId } from '#/base/ids';
import type { KeptMessage } from '#/model/records';
import { createOutdated } from './outdated';
import { createUnansweredChanges } from './sync/unansweredChanges';
import type { EngineState } from './types';

/** Every run starts with a new state; only `paused` is carried over. */
export const createEngineState = (paused = false): EngineState => ({
  knownChats: new Map(),
  restoredChats: new Map(),
  outdated: createOutdated(),
  unanswered: createUnansweredChanges(),
  historyPages: new Map(),
  fetchedSeq: new Map(),
  devicePreviews: new Map(),
  goneLists: new Map(),
  appliedClear: new Map(),
  clearedActivity: new Map(),
  clearedThrough: new Map(),
  removedChats: new Map(),
  leaving: new Set(),
  deviceSwitchAsked: new Set(),
  newlyMarked: new Set(),
  seenLastSeq: new Map(),
  handledControlIds: new Set(),
  reportScanSeq: new Map(),
  paused,
});

/** Sets the chat's newest stored message, and makes the next pass show it, also if the chat is open. */
export function setDevicePreview(state: EngineState, chatId: ChatId, message?: KeptMessage): void {
  if (message) state.devicePreviews.set(chatId, message);
  else state.devicePreviews.delete(chatId);
  state.outdated.historyChanged(chatId);
  state.outdated.rowsChanged();
}

/** Forgets what is cached about the chat's history, so that the next pass reads it from scratch. */
export function dropHistoryState(state: EngineState, chatId: ChatId): void {
  state.outdated.historyChanged(chatId);
  state.historyPages.delete(chatId);
  state.fetchedSeq.delete(chatId);
  state.devicePreviews.delete(chatId);
  state.reportScanSeq.delete(chatId);
}

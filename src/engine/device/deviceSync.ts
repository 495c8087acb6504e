/**
 * Syncs the store of one device-kept chat with the server: pulls new messages, then applies edits,
 * deletions and reactions. `isUpToDate` is synchronous, so that idle chats cost a pass almost nothing.
 */
import { isTimeout } from '#/base/errors';
import { setDevicePreview } from '#/engine/engineState';
import { withReplaced } from '#/engine/history/historyPaging';
import { createBatchOpener } from '#/engine/sealed/batchOpener';
import { handledControls } from '#/engine/sealed/handledControls';
import { newerStored } from '#/engine/sync/keptView';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { readClearedThrough } from './checkpoints';
import { isStorageFull, recordFailure } from './deviceBackoff';
import { fetchedOf, setFetched } from './fetched';
import { newestStored } from './goneHere';
import { mediaKeeper, NotKeptError } from './mediaKeeper';
import { fetchOwed, storeThenAck } from './pullHistory';
import { applyChanges, mayDeleteIn } from './storedChanges';

const PAGE = 100;
/** For this long after a pull, an own copy may still arrive in the store and become the preview. */
const RECHECK_MS = 60_000;

interface ChatSync {
  readonly engine: Engine;
  readonly run: SyncRun;
  readonly store: LocalStore;
  readonly chat: Conversation;
  /** New messages have been stored; their attachments may still be downloading. */
  onStored(): void;
}

const isPreviewRecheckDue = (run: SyncRun, chatId: string) =>
  Date.now() < (run.previewRecheckUntil.get(chatId) ?? 0);

export function isUpToDate(engine: Engine, run: SyncRun, chat: Conversation): boolean {
  const fetched = engine.state.fetchedSeq.get(chat.id);
  if (fetched === undefined || chat.lastSeq > fetched || chat.refetch || chat.changes) return false;
  return !isPreviewRecheckDue(run, chat.id);
}

/** Reads the checkpoint and the preview from the store, once per chat and run. */
async function loadStoredState({ engine, store, chat }: ChatSync) {
  await fetchedOf(engine, store, chat.id);
  const newest = await newestStored(store, chat.id);
  if (newest) engine.state.devicePreviews.set(chat.id, newest);
}

/** Returns true if the store had a newer message for a preview that lags behind `seq`. */
async function previewFromStore({ engine, store, chat }: ChatSync, seq: number) {
  const known = engine.state.devicePreviews.get(chat.id);
  if ((known?.seq ?? 0) >= seq) return false;
  const newer = await newerStored(store, chat.id, known);
  if (newer) setDevicePreview(engine.state, chat.id, newer);
  return newer !== undefined;
}

async function pull({ engine, run, store, chat }: ChatSync, fetched: number) {
  const { api } = engine.input;
  const refetch = chat.refetch === true;
  const clearedThrough = refetch ? await readClearedThrough(store, chat.id) : 0;
  const page = (before: number) => api.messages(chat.id, before, PAGE, run.signal);
  const messages = await fetchOwed(page, { refetch, fetched, clearedThrough }, PAGE);
  return run.pins.receive(store, chat, messages);
}

async function previewPulled({ engine, store, chat }: ChatSync, message: KeptMessage) {
  if (message.seq <= (await readClearedThrough(store, chat.id))) return;
  const known = engine.state.devicePreviews.get(chat.id);
  setDevicePreview(engine.state, chat.id, known && known.seq > message.seq ? known : message);
}

/** Returns true if a message or a reaction was stored. */
async function storePulled(sync: ChatSync, rows: KeptMessage[]) {
  const { engine, run, store, chat } = sync;
  const { api, e2ee } = engine.input;
  const opener = chat.e2ee ? createBatchOpener(engine, e2ee!, chat.id) : undefined;
  let hasReaction = false;
  const newest = await storeThenAck(chat.id, rows, {
    store,
    ack: api.ack,
    opener,
    saveMedia: mediaKeeper(chat.id, store, (id) => {
      if (isStorageFull(run, chat.id)) throw new NotKeptError('storage was full a moment ago');
      return api.mediaRaw(id, run.signal);
    }),
    onReaction(message) {
      engine.showStored(chat.id, message);
      hasReaction = true;
    },
    async onStored(message) {
      opener?.queueReports();
      if (message) await previewPulled(sync, message);
      await opener?.applyControls(store);
      if (message) sync.onStored();
    },
  });
  return newest !== undefined || hasReaction;
}

/** After a restart, only the store knows whether the chat's last message is a control message. */
async function loadControlIds({ engine, store, chat }: ChatSync) {
  const { handledControlIds, devicePreviews } = engine.state;
  const last = chat.last;
  if (!chat.e2ee || !last || handledControlIds.has(last.id)) return;
  if (devicePreviews.get(chat.id)?.id === last.id) return;
  for (const id of await handledControls(store, chat.id)) handledControlIds.add(id);
}

function advanceCheckpoint({ engine, store, chat }: ChatSync, from: number, rows: KeptMessage[]) {
  const top = rows.reduce((seq, row) => Math.max(seq, row.seq), chat.lastSeq);
  const current = engine.state.fetchedSeq.get(chat.id) ?? 0;
  setFetched(engine, store, chat.id, Math.max(from, current, top));
}

/** Pulls new messages. Returns true if the rows on screen must be rebuilt. */
async function syncDevice(sync: ChatSync): Promise<boolean> {
  const { engine, run, store, chat } = sync;
  if (!engine.state.fetchedSeq.has(chat.id)) await loadStoredState(sync);
  const fetched = await fetchedOf(engine, store, chat.id);
  if (chat.lastSeq <= fetched && !chat.refetch) {
    return isPreviewRecheckDue(run, chat.id) && previewFromStore(sync, fetched);
  }
  // Sealed messages stay on the server until the key manager is available.
  if (chat.e2ee && !engine.input.e2ee) return false;
  const rows = await pull(sync, fetched);
  if (chat.refetch && rows.length === 0) {
    await engine.input.api.ack(chat.id, chat.lastSeq);
    return false;
  }
  const hasStored = await storePulled(sync, rows);
  await loadControlIds(sync);
  advanceCheckpoint(sync, fetched, rows);
  run.previewRecheckUntil.set(chat.id, Date.now() + RECHECK_MS);
  return (await previewFromStore(sync, chat.lastSeq)) || hasStored;
}

function showChanged({ state }: Engine, chatId: string, messages: KeptMessage[]) {
  const changed = new Map(messages.map((message) => [message.id, message]));
  const cache = state.historyPages.get(chatId);
  if (cache) state.historyPages.set(chatId, withReplaced(cache, changed));
  const preview = state.devicePreviews.get(chatId);
  setDevicePreview(state, chatId, (preview && changed.get(preview.id)) ?? preview);
}

/** Applies edits, deletions and reactions. Returns true if a stored message was affected. */
async function syncChanges({ engine, run, store, chat }: ChatSync): Promise<boolean> {
  if (!chat.changes) return false;
  const { api } = engine.input;
  const { changes, upto } = await api.changes(chat.id, run.signal);
  const messages = await applyChanges(store, chat.id, changes, mayDeleteIn(chat));
  if (messages.length > 0) showChanged(engine, chat.id, messages);
  // Acknowledge last: even if the answer gets lost, the server won't send these changes again.
  if (upto > 0) await api.ackChanges(chat.id, upto);
  return messages.length > 0;
}

export type SyncOutcome = 'changed' | 'unchanged' | 'failed' | 'unanswered';

/** Never rejects: a failure starts this chat's back-off, and the pass goes on with the others. */
export async function syncKeptChat(sync: ChatSync): Promise<SyncOutcome> {
  const { engine, run, chat } = sync;
  try {
    const hasMessages = await syncDevice(sync);
    const hasChanges = await syncChanges(sync);
    run.deviceFailures.delete(chat.id);
    return hasMessages || hasChanges ? 'changed' : 'unchanged';
  } catch (error) {
    if (!run.signal.aborted) recordFailure(engine, run, chat, error);
    // Part of the batch may have been stored.
    engine.state.forceMerge = true;
    return isTimeout(error) ? 'unanswered' : 'failed';
  }
}

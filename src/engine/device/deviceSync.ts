/**
 * Syncs the store of device-kept chats with the server: pulls new messages, stores and acknowledges
 * them, then applies edits, deletions and reactions. Each step works on its own, because the messages
 * of several encrypted chats are stored together.
 */
import { isTimeout } from '#/base/errors';
import { rateLimitMs } from '#/base/retry';
import { setDevicePreview } from '#/engine/engineState';
import { withReplaced } from '#/engine/history/historyPaging';
import { mapKeeping, withMessages, withRow } from '#/engine/rows';
import { createBatchOpener } from '#/engine/sealed/batchOpener';
import { isDeviceKept } from '#/engine/sync/keptView';
import { holdFor, type SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { toMessage } from '#/model/messages/messageRow';
import type { Conversation, KeptMessage, MessageRow, ServerMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { readClearedThrough } from './checkpoints';
import { recordFailure } from './deviceBackoff';
import { fetchedOf, setFetched } from './fetched';
import { newestStored } from './goneHere';
import { keepAttachments } from './keepAttachments';
import { fetchOwed } from './owedPages';
import { isContinued, nextPart, type PulledChat, pulledChat, pulledThrough } from './pulledChat';
import { acknowledge, isStoredPreferred, storeNext } from './pullHistory';
import { isHeldUp } from './sealedBacklog';
import { applyChanges, mayDeleteIn } from './storedChanges';

const PAGE = 100;
const CHANGES_TRIES = 2;

export interface ChatSync {
  readonly engine: Engine;
  readonly run: SyncRun;
  readonly store: LocalStore;
  readonly chat: Conversation;
  /** New messages have been stored; their attachments may still be downloading. */
  onStored(): void;
}

/** Synchronous, so that idle chats cost a pass almost nothing. */
export function needsSync({ state }: Engine, { pulled }: SyncRun, chat: Conversation): boolean {
  const isNew = chat.lastSeq > (state.fetchedSeq.get(chat.id) ?? -1);
  return isDeviceKept(chat) && (isNew || pulled.has(chat.id) || !!chat.refetch || !!chat.changes);
}

/**
 * Reads the checkpoint and the preview from the store, once per chat and run. A malformed answer can
 * have put the checkpoint above the chat's end, and no later message would ever be pulled. Then the
 * server is asked for all that this device has not acknowledged.
 */
export async function loadStoredState(
  engine: Engine,
  store: LocalStore,
  chat: Conversation,
): Promise<void> {
  // First, because a chat whose checkpoint is known is not read again.
  const newest = await newestStored(store, chat.id);
  // At once, because the user may remove this message while the checkpoint is read.
  if (newest) setDevicePreview(engine.state, chat.id, newest);
  const fetched = await fetchedOf(engine, store, chat.id);
  if (fetched > chat.lastSeq) setFetched(engine, store, chat.id, 0);
}

/** Pulls what came after `before`, or else after `fetched`. */
async function pull({ engine, run, store, chat }: ChatSync, fetched: number, before?: PulledChat) {
  const { api } = engine.input;
  const refetch = chat.refetch === true && !before;
  const clearedThrough = refetch ? await readClearedThrough(store, chat.id) : 0;
  // The newest page is enough to acknowledge what was cleared before it was pulled.
  const stored = Math.max(fetched, engine.state.clearedThrough.get(chat.id) ?? 0);
  const from = before ? pulledThrough(before) : stored;
  // The server would also send again what is not acknowledged yet.
  const size = before ? Math.min(PAGE, chat.lastSeq - from) : PAGE;
  const page = (end: number) => api.messages(chat.id, end, size, run.signal);
  const messages = await fetchOwed(page, { refetch, fetched: from, clearedThrough }, size);
  // If the chat was encrypted after the list was read, this pass would store sealed messages
  // unopened. So it takes none that came after the list, and the next pass pulls them in order.
  const isListed = ({ seq }: ServerMessage) => seq <= chat.lastSeq;
  const isOutdated = !chat.e2ee && messages.some((row) => row.enc && !isListed(row));
  return run.pins.receive(store, chat, isOutdated ? messages.filter(isListed) : messages);
}

function previewStored({ engine, run, chat }: ChatSync, message: KeptMessage) {
  // After the run has stopped, the engine's state may belong to another account.
  if (run.signal.aborted) return;
  const known = engine.state.devicePreviews.get(chat.id);
  // The own copy of a message may have been stored since the pull.
  const isSame = known?.id === message.id;
  const isKept = isSame ? isStoredPreferred(known, message) : (known?.seq ?? 0) > message.seq;
  setDevicePreview(engine.state, chat.id, isKept ? known : message);
}

/** Opens and stores the chat's next messages. */
async function storePart(sync: ChatSync, pulled: PulledChat, count: number) {
  const { engine, run, store, chat } = sync;
  const opener = chat.e2ee ? createBatchOpener(engine, engine.input.e2ee!, chat.id) : undefined;
  const newest = await storeNext(pulled, count, {
    store,
    signal: run.signal,
    opener,
    onReaction: (message) => engine.showStored(chat.id, message),
  });
  // This must not wait for the acknowledgement: even if its answer gets lost, the server won't send
  // the messages again.
  opener?.queueReports();
  if (newest) previewStored(sync, newest);
  await opener?.applyControls(store);
  if (newest) sync.onStored();
}

function advanceCheckpoint({ engine, store, chat }: ChatSync, top = 0) {
  const current = engine.state.fetchedSeq.get(chat.id) ?? 0;
  setFetched(engine, store, chat.id, Math.max(current, top, chat.lastSeq));
}

function showChanged({ state, input }: Engine, chat: Conversation, messages: KeptMessage[]) {
  const changed = new Map(messages.map((message) => [message.id, message]));
  const cache = state.historyPages.get(chat.id);
  if (cache) state.historyPages.set(chat.id, withReplaced(cache, changed));
  const preview = state.devicePreviews.get(chat.id);
  setDevicePreview(state, chat.id, (preview && changed.get(preview.id)) ?? preview);
  // The history of a closed chat isn't read again, but the list of starred messages shows it.
  const show = (old: MessageRow): MessageRow => {
    const message = changed.get(old.id);
    if (message?.deleted) return toMessage(message, input.meId!, chat);
    return message?.edited ? { ...old, ...toMessage(message, input.meId!, chat) } : old;
  };
  input.setChats((rows) => {
    const next = withRow(rows, chat.id, (row) => withMessages(row, mapKeeping(row.messages, show)));
    return state.unanswered.layOver(next, rows);
  });
}

/** Applies edits, deletions and reactions. */
async function syncChanges({ engine, run, store, chat }: ChatSync) {
  if (!chat.changes) return;
  const { changes, upto } = await engine.input.api.changes(chat.id, run.signal);
  const messages = await applyChanges(store, chat.id, changes, mayDeleteIn(chat));
  if (messages.length > 0 && !run.signal.aborted) showChanged(engine, chat, messages);
  // Acknowledge last: even if the answer gets lost, the server won't send these changes again.
  if (upto > 0) await run.owner.api.ackChanges(chat.id, upto);
}

/** What was pulled earlier may lack the chat's latest changes, unless they were applied to the store. */
function dropUnstored({ run, chat }: ChatSync) {
  if (run.pulled.get(chat.id)?.rows.length) run.pulled.delete(chat.id);
}

/**
 * Plain reactions date from before the chat was encrypted. They must be applied before the encrypted
 * ones among the new messages, which may take them back.
 */
async function syncOlderChanges(sync: ChatSync) {
  const { run, chat } = sync;
  const failures = run.deviceFailures.get(chat.id)?.count ?? 0;
  // If the changes can't be read, the new messages are still worth having.
  if (!chat.e2ee || !chat.changes || failures >= CHANGES_TRIES) return;
  dropUnstored(sync);
  await syncChanges(sync);
}

/** After "pulled", the chat's messages wait in `run.pulled` to be stored. */
export type SyncOutcome = 'pulled' | 'done' | 'failed' | 'unanswered';

/** Never rejects: a failure starts this chat's back-off, and the pass goes on with the others. */
async function attempt(sync: ChatSync, step: () => Promise<SyncOutcome>): Promise<SyncOutcome> {
  const { run, chat } = sync;
  try {
    return await step();
  } catch (error) {
    dropUnstored(sync);
    if (!run.signal.aborted) recordFailure(run.deviceFailures, chat.id, error);
    // The server limits the account's requests, so the other chats must wait too.
    if (rateLimitMs(error) > 0) holdFor(run, error);
    return isTimeout(error) ? 'unanswered' : 'failed';
  }
}

/** The last step for a chat whose messages are all stored. */
async function finish(sync: ChatSync): Promise<SyncOutcome> {
  await syncChanges(sync);
  sync.run.deviceFailures.delete(sync.chat.id);
  return 'done';
}

/** Pulls new messages, which `storeKeptChats` then stores. Without any, the sync ends here. */
export const pullKeptChat = (sync: ChatSync) =>
  attempt(sync, async () => {
    const { engine, run, store, chat } = sync;
    if (!engine.state.fetchedSeq.has(chat.id)) await loadStoredState(engine, store, chat);
    const fetched = await fetchedOf(engine, store, chat.id);
    const hasMessages = chat.lastSeq > fetched || chat.refetch || run.pulled.has(chat.id);
    // Sealed messages stay on the server until the key manager is available.
    if (!hasMessages || (chat.e2ee && !engine.input.e2ee)) return finish(sync);
    await syncOlderChanges(sync);
    const pulled = run.pulled.get(chat.id);
    const before = pulled && isContinued(pulled, chat) ? pulled : undefined;
    if (!before || chat.lastSeq > pulledThrough(before)) {
      const rows = await pull(sync, fetched, before);
      run.pulled.set(chat.id, pulledChat(chat, rows, before));
    }
    return 'pulled';
  });

/**
 * Opens and stores what was pulled of these chats. Returns those that are stored completely; the
 * others go on in a later pass.
 */
export async function storeKeptChats(
  engine: Engine,
  run: SyncRun,
  syncs: readonly ChatSync[],
): Promise<ChatSync[]> {
  const left = new Map(syncs.map((sync) => [run.pulled.get(sync.chat.id)!, sync]));
  while (!run.signal.aborted) {
    const isHeld = isHeldUp(engine, run);
    const ready = [...left.keys()].filter(({ chat }) => !isHeld || !chat.e2ee);
    const part = nextPart(ready);
    if (part.size === 0) return ready.map((pulled) => left.get(pulled)!);
    for (const [pulled, count] of part) {
      const sync = left.get(pulled)!;
      const result = await attempt(sync, async () => {
        await storePart(sync, pulled, count);
        return 'done';
      });
      if (result !== 'done') left.delete(pulled);
    }
  }
  return [];
}

/**
 * Acknowledges the messages of a chat that is stored completely. While attachments are missing, the
 * chat stays in `run.pulled`, and a later pass acknowledges it.
 */
export const acknowledgeKeptChat = (sync: ChatSync) =>
  attempt(sync, async () => {
    const { engine, run, store, chat } = sync;
    const pulled = run.pulled.get(chat.id)!;
    const isMissing = pulled.attachments.length > 0;
    if (!isMissing || run.mediaFailures.has(chat.id)) await acknowledge(pulled, run.owner.api.ack);
    if (isMissing) keepAttachments(engine, run, store);
    else {
      advanceCheckpoint(sync, pulled.top);
      run.pulled.delete(chat.id);
    }
    return finish(sync);
  });

/**
 * Reads the newest messages of the chats that the user opens. Such a read begins at once and goes on
 * when the user leaves the chat: on a slow line, people look into several chats before the first one
 * has loaded, and find its messages when they come back.
 */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { isWaiting, type Wait, waitFor } from '#/base/wait';
import { emptyHistory, loadedMessages, reloadHistory } from '#/engine/history/historyPaging';
import { createPageReader } from '#/engine/history/historyReader';
import type { HistoryCache } from '#/engine/queues.types';
import { markShown } from '#/engine/reads/readMarks';
import { fileEntries } from '#/engine/sending/fileEntries';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import { linkSignals } from '#/net/http/linkedSignal';
import { isDeviceKept } from './keptView';
import { publishHistory } from './publish';
import type { SyncRun } from './runState';

const DEVICE_PAGE = 100;
const SERVER_PAGE = 60;
/** One is of the open chat. If there are more, the oldest is cancelled. */
const READS_AT_ONCE = 3;
/** Most answers take less, even on a slow line. After that, the answer may be lost. */
const ANSWERED_MS = 6000;

export interface HistoryRead {
  /** The chat as it was when the read began. */
  readonly chat: Conversation;
  readonly cache: Promise<HistoryCache>;
  /** Until then, whoever needs the chat waits for this read, and doesn't begin another. */
  readonly patience: Wait;
  /** The pass that comes to the chat finds the failed read and handles the error. */
  hasFailed?: true;
  /** A read that began later has succeeded. */
  isOvertaken?: true;
  stop(): void;
}

/** Whoever needs the chat next begins another read. */
export function dropFailedReads(run: SyncRun): void {
  run.historyReads = run.historyReads.filter(({ hasFailed }) => !hasFailed);
}

/** The history moves from the server to this device, which has less of it than the screen. */
const isMoving = (engine: Engine, chat: Conversation) =>
  chat.refetch === true &&
  engine.input.local !== undefined &&
  isDeviceKept(chat) &&
  engine.storedSeq(chat.id) < chat.lastSeq;

export const isDue = (engine: Engine, chat: Conversation) =>
  chat.kind !== 'space' && !isMoving(engine, chat) && engine.state.outdated.isHistoryDue(chat);

function beginRead(engine: Engine, run: SyncRun, chat: Conversation): HistoryRead {
  const { api, local: store } = engine.input;
  const { historyPages } = engine.state;
  const isStored = store && isDeviceKept(chat);
  const size = isStored ? DEVICE_PAGE : SERVER_PAGE;
  const { signal, abort, close } = linkSignals(run.signal);
  const page = createPageReader({ api, store, chat, size, signal });
  const latest = () => historyPages.get(chat.id) ?? emptyHistory;
  const cache = reloadHistory(latest, page).finally(close);
  return { chat, cache, patience: waitFor(ANSWERED_MS), stop: () => abort(abortError()) };
}

/** Whether nothing but new messages has come to the chat since it was `before`. */
const hasOnlyGrown = (before: Conversation, now: Conversation) =>
  now.rev - before.rev === now.lastSeq - before.lastSeq && now.clearedSeq === before.clearedSeq;

/** Begins a read, unless the server has only just been asked for the same. */
export function readHistory(engine: Engine, run: SyncRun, chat: Conversation): HistoryRead {
  engine.state.outdated.historyBegun(chat.id);
  if (isDeviceKept(chat)) return beginRead(engine, run, chat);
  const begun = run.historyReads.findLast(
    ({ chat: before, patience }) =>
      before.id === chat.id && hasOnlyGrown(before, chat) && isWaiting(patience),
  );
  if (begun) {
    // A pass may wait for it, so the reads of other chats are cancelled first.
    run.historyReads = [...run.historyReads.filter((one) => one !== begun), begun];
    return begun;
  }
  const read = beginRead(engine, run, chat);
  const onRead = () => {
    const before = run.historyReads.slice(0, run.historyReads.indexOf(read));
    for (const one of before) if (one.chat.id === chat.id) one.isOvertaken = true;
    run.historyReads = run.historyReads.filter((one) => one !== read);
  };
  read.cache.then(onRead, () => {
    read.hasFailed = true;
  });
  run.historyReads.push(read);
  if (run.historyReads.length > READS_AT_ONCE) run.historyReads.shift()?.stop();
  return read;
}

/** Makes what was read the chat's loaded history. */
export function keepRead({ state }: Engine, { chat }: HistoryRead, cache: HistoryCache) {
  const messages = loadedMessages(cache);
  // Every message raises `rev`: the chat needn't be read again for those that have come meanwhile.
  const newer = isDeviceKept(chat) ? 0 : messages.filter(({ seq }) => seq > chat.lastSeq).length;
  state.historyPages.set(chat.id, cache);
  state.outdated.historyRead({ ...chat, rev: chat.rev + newer });
  return { id: chat.id, messages };
}

/** Removes messages that the history shows as delivered from the outbox. */
export async function confirmSent(engine: Engine, messages: KeptMessage[]) {
  // An own sealed message comes back without its text, so the outbox must keep that one.
  const ids = new Set(messages.filter((row) => !row.enc || row.secure).map(({ id }) => id));
  const hasFile = fileEntries(engine).some(({ id }) => ids.has(id));
  await engine.queues.outbox.forget(ids).catch(() => {
    // The next reload tries again, and the server ignores a repeated post.
  });
  if (hasFile) engine.parts.files.releaseSent(ids);
}

/** Shows what was read, whether a pass waits for it or not, unless it is outdated by then. */
export async function showWhenRead(engine: Engine, run: SyncRun, read: HistoryRead) {
  const { chat } = read;
  const cache = await read.cache.catch(() => {
    // The next pass that comes to this chat handles the failure, or reads it again.
  });
  const { knownChats, outdated } = engine.state;
  const now = knownChats.get(chat.id);
  if (!cache || read.isOvertaken || run.signal.aborted || !now) return;
  if (!hasOnlyGrown(chat, now) || !outdated.isHistoryDue(chat)) return;
  const history = keepRead(engine, read, cache);
  // The members may have read more since, but the newest messages may be missing.
  publishHistory(engine, { ...now, rev: chat.rev, lastSeq: chat.lastSeq }, history);
  markShown(engine, chat.id);
  run.checkWaiting?.();
  await confirmSent(engine, history.messages);
}

/**
 * Reads a chat that was just opened, since the pass that comes to it may have to read the list first.
 * After a while it asks the server again, and what comes first is shown.
 */
export async function readOpened(engine: Engine, run: SyncRun, chatId: ChatId): Promise<void> {
  const ask = () => {
    const chat = engine.state.knownChats.get(chatId);
    const isOnServer = chat && !isDeviceKept(chat);
    if (!isOnServer || !isDue(engine, chat) || isWaiting(run.retryHold.wait)) return;
    void showWhenRead(engine, run, readHistory(engine, run, chat));
  };
  ask();
  await sleep(ANSWERED_MS, run.signal).catch(() => {
    // The run has ended.
  });
  if (!run.signal.aborted && engine.input.activeId === chatId) ask();
}

/**
 * Which chats the server should count as read. A chat is read only up to what the user can see,
 * and only while the app is visible.
 */

import type { ChatId, UserId } from '#/base/ids';
import { loadedMessages } from '#/engine/history/historyPaging';
import type { DueRead, ReadQueue } from '#/engine/queues.types';
import { isDeviceKept } from '#/engine/sync/keptView';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { showsUnread } from '#/model/chats/chatRules';
import { isOwnMessage } from '#/model/messages/messageRow';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { readsDue } from './readQueue';

/** More than a user writes in a row. */
const RECENT_MESSAGES = 50;

/**
 * Up to where the messages are stored. The user's own are stored as soon as they are sent, so there
 * may be messages before them that have not been pulled.
 */
async function storedThrough(store: LocalStore, chatId: ChatId, meId?: UserId): Promise<number> {
  const recent = await store.list(chatId, RECENT_MESSAGES);
  const received = recent.findLast(({ senderId }) => senderId !== meId)?.seq ?? 0;
  return recent.reduce((through, { seq }) => (seq === through + 1 ? seq : through), received);
}

/** The sequence number of the newest message that the open chat can show. */
async function shownSeq({ input, state }: Engine, chat: Conversation): Promise<number> {
  const store = input.local;
  // If the store fails, nothing counts as shown, so nothing is marked as read.
  if (store && isDeviceKept(chat)) return storedThrough(store, chat.id, input.meId).catch(() => 0);
  const cache = state.historyPages.get(chat.id);
  return (cache && loadedMessages(cache).at(-1)?.seq) ?? 0;
}

/** A device-kept chat whose messages are not all stored yet, for whatever reason. */
const isStuck = (engine: Engine, chat: Conversation): boolean =>
  engine.input.local !== undefined &&
  isDeviceKept(chat) &&
  engine.storedSeq(chat.id) < chat.lastSeq;

/** Of what is marked as read, only this much was shown. */
function settleUnseen(reads: ReadQueue, chatId: ChatId, shown: number) {
  const marked = reads.pending().get(chatId) ?? 0;
  if (marked <= shown) return;
  reads.settle(chatId, marked);
  if (shown > 0) reads.mark(chatId, shown);
}

/**
 * Records that the user has read what the open chat shows. Its messages can arrive long before the
 * chat's record, which says that they are unread. Own messages and notices never count as unread, so
 * marking them would only cost a request.
 */
export function markShown({ input, state, queues }: Engine, chatId: ChatId) {
  const chat = state.knownChats.get(chatId);
  const cache = state.historyPages.get(chatId);
  if (!chat || !cache || chatId !== input.activeId || !input.isVisible()) return;
  const newest = loadedMessages(cache).findLast(
    (one) => one.kind !== 'system' && !one.silent && !isOwnMessage(one, input.meId!, chat),
  );
  const isUnread = newest && (chat.unread > 0 || newest.seq > chat.lastSeq);
  if (isUnread) queues.reads.mark(chatId, newest.seq);
}

/** The user no longer sees a chat that counts as read only because it was open. */
export async function unmarkUnseen(engine: Engine, chatId: ChatId): Promise<void> {
  const { knownChats, restoredChats, outdated } = engine.state;
  const { reads } = engine.queues;
  const chat = knownChats.get(chatId) ?? restoredChats.get(chatId);
  if (!chat) return;
  const isStored = engine.input.local && isDeviceKept(chat);
  if (isStored ? !isStuck(engine, chat) : !outdated.isHistoryDue(chat)) return;
  const shown = await shownSeq(engine, chat);
  // Another account may be in the same chat.
  if (engine.queues.reads !== reads) return;
  let isSeen = shown >= chat.lastSeq;
  // The change is made at once, so the result can be used below.
  engine.changeChat(chatId, (row) => {
    isSeen ||= showsUnread(row, chat.unread);
    return isSeen || row.unread === chat.unread ? row : { ...row, unread: chat.unread };
  });
  if (!isSeen) settleUnseen(reads, chatId, shown);
}

export async function markOpenChat(engine: Engine, run: SyncRun, reloadFailed: boolean) {
  const { activeId } = engine.input;
  const open = activeId ? engine.state.knownChats.get(activeId) : undefined;
  const { reads } = engine.queues;
  let isBehind = reloadFailed;
  if (open && open.kind !== 'space' && (reloadFailed || isStuck(engine, open))) {
    const shown = await shownSeq(engine, open);
    isBehind = shown < open.lastSeq;
    if (isBehind) settleUnseen(reads, open.id, shown);
  }
  run.lastPassOpenId = activeId;
  if (open && open.unread > 0 && !isBehind && engine.input.isVisible()) {
    reads.mark(open.id, open.lastSeq);
  }
  if (open) markShown(engine, open.id);
}

function adoptQueue(engine: Engine, run: SyncRun): boolean {
  const { reads } = engine.queues;
  if (reads === run.queueSeen) return true;
  run.readsToSend.clear();
  run.queueSeen = reads;
  return false;
}

/** Settles the marks that the server has already, and hands the others to the sender. */
export function sendReads(engine: Engine, run: SyncRun, chats: Conversation[]) {
  const { meId } = engine.input;
  if (run.signal.aborted || !run.owner.valid() || !meId) return;
  adoptQueue(engine, run);
  const { reads } = engine.queues;
  if (reads.pending().size === 0) {
    run.readsToSend.clear();
    return;
  }
  const { send, settle } = readsDue(reads.pending(), chats, meId);
  for (const [id, seq] of settle) {
    const chat = engine.state.knownChats.get(id);
    // What was shown before the record came is due once the record has it too.
    const isAhead = chat && seq > chat.lastSeq;
    if (!isAhead) reads.settle(id, seq);
  }
  const due = new Map(send);
  for (const id of run.readsToSend.keys()) if (!due.has(id)) run.readsToSend.delete(id);
  for (const [id, seq] of due) run.readsToSend.set(id, seq);
  if (run.readsToSend.size > 0) run.readSender.wake();
}

export function nextRead(engine: Engine, run: SyncRun): DueRead | undefined {
  const { reads } = engine.queues;
  if (!adoptQueue(engine, run)) return undefined;
  for (const [id, seq] of [...run.readsToSend]) {
    run.readsToSend.delete(id);
    if (reads.pending().get(id) !== seq) continue;
    // The chat was only just opened; a pass must load it before it counts as read.
    if (id === engine.input.activeId && id !== run.lastPassOpenId) continue;
    run.readsToSend.set(id, seq);
    return {
      send: (signal) => run.owner.api.read(id, seq, signal),
      settle(ok) {
        if (engine.queues.reads !== reads) return;
        if (ok) run.readsConfirmed.set(id, seq);
        reads.settle(id, seq);
        if (ok) engine.kickPass(id);
      },
    };
  }
  return undefined;
}

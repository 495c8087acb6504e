/**
 * The read marks that the server has not confirmed yet. They are held in memory and written to the
 * store in the background, so that they survive a lost connection and a restart.
 */

import type { ChatId, UserId } from '#/base/ids';
import { isRecord } from '#/base/json';
import { perOwner } from '#/base/perOwner';
import { createSerial } from '#/base/serial';
import type { Meta } from '#/engine/device/storedList';
import type { ReadQueue } from '#/engine/queues.types';
import { mapKeeping } from '#/engine/rows';
import type { Conversation } from '#/model/records';

const KEY = 'pendingReads';

/** One edit of a stored mark that is not written yet. */
interface ReadChange {
  /** Removes the stored mark if it is at or below this number. */
  settled?: number;
  /** Then raises the mark to this number. */
  mark?: number;
}

/** All queues over one store share a chain, so that a new queue waits for the one it replaces. */
const chainOf = perOwner(createSerial);

function applyReadChange(stored: number | undefined, change?: ReadChange): number | undefined {
  if (!change) return stored;
  const left = stored !== undefined && stored > (change.settled ?? 0) ? stored : undefined;
  return change.mark === undefined ? left : Math.max(left ?? 0, change.mark);
}

async function readMarks(store: Meta): Promise<Map<ChatId, number>> {
  const marks: unknown = JSON.parse((await store.getMeta(KEY)) ?? '{}');
  if (!isRecord(marks)) throw new Error('invalid read queue');
  const entries = Object.entries(marks as Record<string, number>);
  return new Map(entries.filter(([, seq]) => Number.isSafeInteger(seq) && seq > 0));
}

/** Without a store the marks live as long as the queue. */
export function createReadQueue(store?: Meta): ReadQueue {
  const pending = new Map<ChatId, number>();
  const unwritten = new Map<ChatId, ReadChange>();
  let loading: Promise<void> | undefined;
  let isWriting = false;

  async function writeOnce(target: Meta) {
    const changes = [...unwritten];
    const marks = await readMarks(target);
    let isChanged = false;
    for (const [chatId, change] of changes) {
      const seq = applyReadChange(marks.get(chatId), change);
      if (seq === marks.get(chatId)) continue;
      isChanged = true;
      if (seq === undefined) marks.delete(chatId);
      else marks.set(chatId, seq);
    }
    if (isChanged) {
      const text = marks.size > 0 ? JSON.stringify(Object.fromEntries(marks)) : null;
      await target.setMeta(KEY, text);
    }
    for (const [chatId, change] of changes) {
      if (unwritten.get(chatId) === change) unwritten.delete(chatId);
    }
  }

  async function write() {
    if (!store || isWriting) return;
    isWriting = true;
    try {
      while (unwritten.size > 0) await chainOf(store)(() => writeOnce(store));
    } catch {
      // The changes stay; the next one, or the next load, tries again.
    } finally {
      isWriting = false;
    }
  }

  function record(chatId: ChatId, change: ReadChange) {
    if (!store) return;
    unwritten.set(chatId, change);
    void write();
  }

  async function readStored(source: Meta) {
    for (const [chatId, stored] of await readMarks(source)) {
      const seq = applyReadChange(stored, unwritten.get(chatId));
      if (seq !== undefined && seq > (pending.get(chatId) ?? 0)) pending.set(chatId, seq);
    }
  }

  return {
    pending: () => pending,
    async load() {
      if (!store) return;
      loading ??= chainOf(store)(() => readStored(store)).catch(() => {
        loading = undefined;
      });
      void write();
      await loading;
    },
    mark(chatId, seq) {
      if (!(seq > (pending.get(chatId) ?? 0))) return;
      pending.set(chatId, seq);
      const before = unwritten.get(chatId);
      record(chatId, { ...before, mark: Math.max(seq, before?.mark ?? 0) });
    },
    settle(chatId, seq) {
      const known = pending.get(chatId);
      if (known === undefined || known > seq) return;
      pending.delete(chatId);
      record(chatId, { settled: Math.max(seq, unwritten.get(chatId)?.settled ?? 0) });
    },
  };
}

/** The mark that "mark as read" records; undefined if nothing is unread. */
export function readTarget(chat: Conversation | undefined, fallback: number): number | undefined {
  if (chat) return chat.unread > 0 ? chat.lastSeq : undefined;
  return fallback > 0 ? fallback : undefined;
}

/** Splits the marks into those still to send and those that the server's list already shows. */
export function readsDue(
  pending: ReadonlyMap<ChatId, number>,
  chats: readonly Conversation[],
  userId: UserId,
): { send: [string, number][]; settle: [string, number][] } {
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  const isKnown = ([chatId, seq]: [string, number]) => {
    const chat = byId.get(chatId);
    if (!chat) return true;
    const own = chat.members.find((member) => member.userId === userId);
    return (own?.lastReadSeq ?? 0) >= Math.min(seq, chat.lastSeq);
  };
  const marks = [...pending];
  return { send: marks.filter((mark) => !isKnown(mark)), settle: marks.filter(isKnown) };
}

/** The result is cached for each chat object, so that its row is not rendered again. */
const asRead = new WeakMap<Conversation, Conversation>();

/** Shows chats as read that the user has read, before the server says so. */
export function withPendingReads(
  chats: Conversation[],
  marks: ReadonlyMap<ChatId, number>,
): Conversation[] {
  if (marks.size === 0) return chats;
  return mapKeeping(chats, (chat) => {
    if (chat.unread <= 0 || (marks.get(chat.id) ?? -1) < chat.lastSeq) return chat;
    const read = asRead.get(chat) ?? { ...chat, unread: 0 };
    asRead.set(chat, read);
    return read;
  });
}

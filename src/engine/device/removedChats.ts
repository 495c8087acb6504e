/**
 * Groups that the user is no longer in. They stay readable in the list, with the exit notice as
 * their last message. The update functions return undefined when nothing changed.
 */

import type { ChatId, UserId } from '#/base/ids';
import { parseList } from '#/base/json';
import { retentionMs } from '#/model/chats/retention';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';

type Removed = ReadonlyMap<ChatId, Conversation>;

const sameKeys = (a: Removed, b: Removed) =>
  a.size === b.size && [...a.keys()].every((key) => b.has(key));

/**
 * Adds the groups that left the list without the user leaving them, and drops those that are back.
 */
export function noteRemoved(
  removed: Removed,
  previous: Removed,
  listed: Removed,
  leaving: ReadonlySet<ChatId>,
): Map<ChatId, Conversation> | undefined {
  const next = new Map([...removed].filter(([id]) => !listed.has(id) && !leaving.has(id)));
  for (const [id, chat] of previous) {
    if (chat.kind !== 'group' || listed.has(id) || leaving.has(id) || next.has(id)) continue;
    next.set(id, { ...chat, unread: 0 });
  }
  return sameKeys(removed, next) ? undefined : next;
}

export function withDevicePreviews(
  removed: Removed,
  previewOf: (chatId: ChatId) => KeptMessage | undefined,
): Map<ChatId, Conversation> {
  const shown = new Map<ChatId, Conversation>();
  for (const [id, chat] of removed) {
    const last = chat.last ?? previewOf(id);
    shown.set(id, last === chat.last ? chat : { ...chat, last });
  }
  return shown;
}

/** Drops last messages that are older than their chat's retention time. */
export function expireRemoved(
  removed: Removed,
  now: number,
): Map<ChatId, Conversation> | undefined {
  let next: Map<ChatId, Conversation> | undefined;
  for (const [id, chat] of removed) {
    const keptMs = retentionMs(chat);
    if (keptMs <= 0 || !chat.last || Date.parse(chat.last.createdAt) >= now - keptMs) continue;
    next ??= new Map(removed);
    const { last: _, ...rest } = chat;
    next.set(id, rest);
  }
  return next;
}

function peopleOf(body: string): { id?: unknown }[] {
  return parseList(body.slice(body.indexOf(':') + 1)) as { id?: unknown }[];
}

/** Whether the last message is the notice that this user left or was removed. */
export function exitKnown(chat: Conversation, meId: UserId): boolean {
  const last = chat.last;
  if (last?.kind !== 'system' || !/^(removed|left):/.test(last.body)) return false;
  return peopleOf(last.body).some((person) => person?.id === meId);
}

export function withExit(
  removed: Removed,
  id: ChatId,
  notice: KeptMessage,
): Map<ChatId, Conversation> | undefined {
  const chat = removed.get(id);
  if (!chat || (chat.last && chat.last.seq >= notice.seq)) return undefined;
  const lastSeq = Math.max(chat.lastSeq, notice.seq);
  return new Map(removed).set(id, { ...chat, last: notice, lastSeq });
}

export function withLast(messages: KeptMessage[], last?: KeptMessage): KeptMessage[] {
  return !last || messages.some((message) => message.seq >= last.seq)
    ? messages
    : [...messages, last];
}

/** What the list shows of a removed chat. */
export function exitLast(row: ChatRow): MessageRow | undefined {
  const last = row.messages.at(-1);
  return row.removed && row.exitId && last?.id === row.exitId ? last : undefined;
}

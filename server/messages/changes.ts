/**
 * Edits, deletions and reactions. For members who store the chat on their devices, each is queued
 * as a change for all of their devices, including the one that made it.
 */

import { storageOf } from '../chats/inForce';
import { changed } from '../core/events';
import type { Account, Change, Chat, Message, State } from '../types';
import { deviceKey, isMeantFor } from './copies';
import { dropMediaOf } from './mediaStore';

type News = Pick<Change, 'kind' | 'userId'> & Partial<Pick<Change, 'emoji' | 'on' | 'body'>>;

function queueChange(state: State, chat: Chat, message: Message, news: News): void {
  if (message.seq <= chat.clearedSeq) return;
  const owedTo = new Set<string>();
  for (const member of chat.members.values()) {
    if (storageOf(state, chat, member) !== 'device' || !isMeantFor(member, message)) continue;
    const devices = state.accounts.get(member.userId)?.devices.keys() ?? [];
    for (const id of devices) owedTo.add(deviceKey(member.userId, id));
  }
  if (owedTo.size === 0) return;
  chat.lastChange += 1;
  const about = { messageId: message.id, messageSeq: message.seq };
  chat.changes.push({ seq: chat.lastChange, ...about, ...news, owedTo });
}

/** The record is kept, because a short page would make clients stop paging. */
export function eraseMessage(state: State, chat: Chat, message: Message, by: Account): void {
  message.deleted = true;
  message.body = '';
  message.sealed?.copies.clear();
  message.reactions.clear();
  dropMediaOf(state, message);
  if (chat.pinnedId === message.id) chat.pinnedId = undefined;
  queueChange(state, chat, message, { kind: 'delete', userId: by.id });
  changed(state, chat);
}

export function editMessage(state: State, chat: Chat, message: Message, body: string): void {
  message.body = body;
  message.edited = true;
  queueChange(state, chat, message, { kind: 'edit', userId: message.authorId, body });
  changed(state, chat);
}

/**
 * Sets rather than toggles, so repeating it changes nothing. New emoji beyond the limit are
 * ignored.
 */
export function react(
  state: State,
  chat: Chat,
  message: Message,
  by: Account,
  { emoji, on }: { emoji: string; on: boolean },
): void {
  const isStub = message.keptFor.size === 0;
  if (!isStub) {
    const people = message.reactions.get(emoji) ?? [];
    const isFull = people.length === 0 && message.reactions.size >= state.limits.emojiPerMessage;
    if (people.includes(by.id) === on || (on && isFull)) return;
    const rest = on ? [...people, by.id] : people.filter((id) => id !== by.id);
    if (rest.length > 0) message.reactions.set(emoji, rest);
    else message.reactions.delete(emoji);
  }
  queueChange(state, chat, message, { kind: 'react', userId: by.id, emoji, on });
  changed(state, chat);
}

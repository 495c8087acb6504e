/** Adds messages to a chat, whoever wrote them, and notifies the members. */
import { changed } from '../core/events';
import { serverId } from '../core/ids';
import type { Chat, Message, State } from '../types';
import { planExpiry } from './expiry';

export type Draft = Pick<Message, 'id' | 'authorId' | 'kind' | 'body'> &
  Partial<Pick<Message, 'mediaId' | 'replyTo' | 'forwarded' | 'silent' | 'sealed' | 'poll'>>;

export function append(state: State, chat: Chat, draft: Draft): Message {
  const seq = chat.messages.length + 1;
  const keptFor = new Set<string>();
  const withheldFrom = new Set<string>();
  for (const member of chat.members.values()) {
    const blocked = state.accounts.get(member.userId)?.blocked.has(draft.authorId);
    // Every member needs every operation of a space to reach the same state.
    if (blocked && draft.kind !== 'system' && draft.kind !== 'op') {
      member.withheld.add(seq);
      withheldFrom.add(member.userId);
    } else {
      member.hidden = false;
      keptFor.add(member.userId);
    }
  }
  const message: Message = {
    forwarded: false,
    silent: false,
    ...draft,
    chatId: chat.id,
    seq,
    createdAt: state.clock.now(),
    edited: false,
    deleted: false,
    reactions: new Map(),
    keptFor,
  };
  chat.messages.push(message);
  state.messages.set(message.id, message);
  planExpiry(state, chat);
  changed(state, chat, { except: withheldFrom });
  return message;
}

/** A line written by the server, such as "added:…". A space's log holds only operations. */
export function notice(
  state: State,
  chat: Chat,
  authorId: string,
  body: string,
): Message | undefined {
  if (chat.kind === 'space') return void changed(state, chat);
  return append(state, chat, { id: serverId('n'), authorId, kind: 'system', body });
}

/** Encodes the people that a system message names, for its body. */
export function named(state: State, userIds: string[]): string {
  return JSON.stringify(userIds.map((id) => ({ id, name: state.accounts.get(id)?.name ?? '' })));
}

/** Routes for the chat list, and for creating, reading, clearing and deleting a chat. */

import { changed, notify } from '../core/events';
import {
  collapseSpaces,
  flag,
  list,
  newId,
  oneOf,
  queryNumber,
  text,
  wholeNumber,
} from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { isMeantFor, lastSeqFor, makeStub } from '../messages/copies';
import { dropMediaOf } from '../messages/mediaStore';
import { notice } from '../messages/posting';
import type { Account, Chat, State } from '../types';
import {
  addMember,
  chatOf,
  chatToChange,
  createChat,
  isAdmin,
  refuseInSpace,
  removeChat,
} from './membership';
import { conversationView, iso, messageView, subscribersOf } from './views';

const subscribersPerPage = 50;

export const conversationRoutes = [
  route('GET /v1/conversations', listChats, { tagged: true }),
  route('POST /v1/conversations', create),
  route('GET /v1/conversations/gone', ({ me }) => ({
    gone: [...me.lost]
      .filter(([, loss]) => loss.listed)
      .map(([id, { at, reason }]) => ({ id, at: iso(at), reason })),
  })),
  route('GET /v1/conversations/:chat', (call) => ({
    conversation: conversationView(call.state, chatOf(call).chat, call),
  })),
  route('DELETE /v1/conversations/:chat', (call) => {
    const { chat, member } = chatOf(call);
    if (member.role !== 'owner') refuse('forbidden');
    if (chat.frozen) refuse('group_frozen');
    removeChat(call.state, chat);
    return undefined;
  }),
  route('GET /v1/conversations/:chat/exit', (call) => {
    // Somebody who was removed no longer gets past `chatOf`, so the farewell notice is read from
    // their own account instead of the chat.
    const loss = call.me.lost.get(call.ids.chat ?? '');
    return loss?.notice ? messageView(call.state, loss.notice, call) : refuse('not_found');
  }),
  route('GET /v1/conversations/:chat/subscribers', subscribers),
  route('POST /v1/conversations/:chat/clear', clear),
  route('POST /v1/conversations/:chat/read', read),
  route('POST /v1/conversations/:chat/typing', typing),
];

/** Sorted by each chat's newest message, even if only devices still have it. */
function listChats(call: Call) {
  const { state, me } = call;
  const activity = new Map<Chat, number>();
  for (const chat of state.chats.values()) {
    const mine = chat.members.get(me.id);
    const last = mine && chat.messages.findLast((message) => isMeantFor(mine, message));
    // A chat without a message for this person is placed by its own creation time, so a new, empty
    // chat still appears near the top.
    if (mine) activity.set(chat, (last ?? chat).createdAt);
  }
  const conversations = [...activity]
    .sort(([, a], [, b]) => b - a)
    .map(([chat]) => conversationView(state, chat, call));
  return { conversations, canCreateChannels: true };
}

function create(call: Call) {
  const { state, me, body } = call;
  const kind = oneOf(body, 'kind', ['direct', 'group', 'channel']);
  // Repeated ids collapse in the set, and the caller's own id is taken out because the creator is
  // added separately.
  const ids = new Set(list(body, 'memberIds', state.limits.groupMembers).map(newId));
  ids.delete(me.id);
  // Unknown ids are dropped silently. A group is then created without them, while a direct chat
  // with nobody left is refused in `directChat`.
  const others = [...ids].flatMap((id) => state.accounts.get(id) ?? []);
  const chat =
    kind === 'direct'
      ? directChat(state, me, others)
      : sharedChat(call, kind, others, collapseSpaces(text(body, 'title')));
  return conversationView(state, chat, call);
}

/** Two people have only one direct chat, so a repeated request returns the same one. */
export function directChat(state: State, me: Account, others: Account[]): Chat {
  const [other, ...more] = others;
  if (!other) return refuse('not_found', { message: 'nobody with this id' });
  if (more.length > 0) refuse('invalid_request', { message: 'a direct chat has two people' });
  // The search comes before the block check, so an existing chat is returned even if the caller
  // has blocked the other person. The block only stops a new chat from being created. Accepting a
  // personal invite link also ends up here.
  for (const chat of state.chats.values()) {
    const isOurs = chat.kind === 'direct' && chat.members.has(me.id) && chat.members.has(other.id);
    if (isOurs) return chat;
  }
  if (me.blocked.has(other.id)) refuse('blocked');
  const chat = createChat(state, 'direct', '');
  for (const person of [me, other]) addMember(state, chat, person, 'member');
  changed(state, chat, { history: false });
  return chat;
}

function sharedChat(call: Call, kind: 'group' | 'channel', others: Account[], title: string) {
  const { state, me } = call;
  if (!title || title.length > state.limits.titleCodePoints) refuse('invalid_request');
  if (kind === 'channel') {
    // Only channels the caller owns count towards the limit, not those where they are an admin or
    // a subscriber. Groups have no such limit here.
    const own = [...state.chats.values()].filter(
      (chat) => chat.kind === 'channel' && chat.members.get(me.id)?.role === 'owner',
    );
    if (own.length >= state.limits.channels) refuse('channel_limit');
  }
  const chat = createChat(state, kind, title);
  // The creator's default is copied once. `ownRetention` reads only the chat's value for a group,
  // so a later change to the creator's privacy settings doesn't reach it.
  if (kind === 'group') chat.retention = me.privacy.retention;
  addMember(state, chat, me, 'owner');
  for (const person of others) addMember(state, chat, person, 'member');
  changed(state, chat, { history: false });
  return chat;
}

function subscribers(call: Call) {
  const { chat, member } = chatOf(call);
  if (chat.kind !== 'channel' || !isAdmin(member)) refuse('forbidden');
  const offset = queryNumber(call.query, 'offset', 0, Number.MAX_SAFE_INTEGER);
  const all = subscribersOf(chat);
  // An offset of 50 gives the 51st to the 100th subscriber, and one past the end gives an empty
  // page. `total` always counts everybody, so the client knows when to stop.
  const page = all.slice(offset, offset + subscribersPerPage).map(({ userId }) => {
    return { ref: userId, name: call.state.accounts.get(userId)?.name ?? '' };
  });
  return { subscribers: page, total: all.length };
}

function clear(call: Call) {
  const { state, me } = call;
  const { chat } = chatToChange(call);
  refuseInSpace(chat);
  // Messages become stubs in place and stay in the array. Its length is what numbers and marks are
  // measured by, so removing entries would shift everything after them.
  for (const message of chat.messages) {
    makeStub(message);
    dropMediaOf(state, message);
  }
  // Taken before the notice is posted: with five messages the mark is 5 and the notice comes after
  // it, so it isn't counted as cleared.
  chat.clearedSeq = chat.messages.length;
  chat.changes = [];
  // The pinned message is now a stub like the rest, so the pin would point at nothing readable.
  chat.pinnedId = undefined;
  notice(state, chat, me.id, 'cleared');
  return undefined;
}

/** Read marks only rise, to the newest message at most. */
function read(call: Call) {
  const { chat, member } = chatOf(call);
  const seq = Math.min(wholeNumber(call.body, 'seq'), lastSeqFor(chat, member));
  // An equal mark stops here too, so a device that repeats its request doesn't cause another
  // change event. With the newest message at 7, a request for 12 is stored as 7, and a later 5 is
  // ignored.
  if (seq <= member.lastReadSeq) return undefined;
  member.lastReadSeq = seq;
  changed(call.state, chat, { history: false });
  return undefined;
}

function typing(call: Call) {
  const { state, me, body } = call;
  const { chat } = chatOf(call);
  const on = flag(body, 'on');
  // Hiding one's presence works both ways: such a person sends no typing signal here and receives
  // none through the filter below.
  if (me.privacy.presence === 'nobody' || chat.kind === 'channel') return undefined;
  const others = [...chat.members.keys()].filter((id) => {
    const other = state.accounts.get(id);
    // Somebody who has blocked the caller isn't told that the caller is typing.
    const wants = other?.privacy.presence !== 'nobody' && !other?.blocked.has(me.id);
    return id !== me.id && wants;
  });
  notify(state, others, { name: 'typing', data: { c: chat.id, u: me.id, on } });
  return undefined;
}

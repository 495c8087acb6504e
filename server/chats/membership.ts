/** Chat membership: joining, leaving, and deleting a chat for everyone. */

import { changed, notify } from '../core/events';
import { serverId } from '../core/ids';
import { refuse } from '../core/refusal';
import type { Call } from '../core/routes';
import { deviceKey, dropCopy } from '../messages/copies';
import { named, notice } from '../messages/posting';
import type { Account, Chat, ChatKind, Member, Message, Role, State } from '../types';

/** The chat named in the path, if the caller is a member. Others can't tell that it exists. */
export function chatOf({ state, me, ids }: Call): { chat: Chat; member: Member } {
  const chat = state.chats.get(ids.chat ?? '');
  const member = chat?.members.get(me.id);
  return chat && member ? { chat, member } : refuse('not_found');
}

export const isAdmin = (member: Member) => member.role === 'owner' || member.role === 'admin';

/** In a direct chat both people decide, elsewhere the owner and the admins. */
export const mayChangeChat = (chat: Chat, member: Member) =>
  chat.kind === 'direct' || isAdmin(member);

/** The chat named in the path, if the caller may change it. */
export function chatToChange(call: Call): { chat: Chat; member: Member } {
  const found = chatOf(call);
  if (!mayChangeChat(found.chat, found.member)) refuse('forbidden');
  if (found.chat.frozen) refuse('group_frozen');
  return found;
}

/** A space has its own routes for members, and its log can't be changed like messages. */
export function refuseInSpace(chat: Chat): void {
  if (chat.kind === 'space') refuse('forbidden');
}

export function createChat(state: State, kind: ChatKind, title: string): Chat {
  const chat: Chat = {
    id: serverId('c'),
    kind,
    title,
    about: '',
    createdAt: state.clock.now(),
    rev: 1,
    members: new Map(),
    barred: new Set(),
    messages: [],
    e2ee: false,
    frozen: false,
    protect: false,
    retention: 0,
    historyShare: false,
    clearedSeq: 0,
    changes: [],
    lastChange: 0,
    followers: new Map(),
  };
  state.chats.set(chat.id, chat);
  return chat;
}

/** New members don't see earlier messages, except in a channel or a space. */
export function addMember(state: State, chat: Chat, account: Account, role: Role): void {
  const seesAll = chat.kind === 'channel' || chat.kind === 'space';
  chat.members.set(account.id, {
    userId: account.id,
    role,
    joinedAt: state.clock.now(),
    fromSeq: seesAll ? 0 : chat.messages.length,
    lastReadSeq: chat.messages.length,
    withheld: new Set(),
    muted: false,
    pinned: false,
    archived: false,
    hidden: false,
    retention: null,
    storage: null,
    protect: false,
  });
  account.lost.delete(chat.id);
  if (!seesAll) return;
  for (const message of chat.messages)
    if (message.keptFor.size > 0) message.keptFor.add(account.id);
}

/** Somebody leaves, or is removed by another. */
export function removeMember(state: State, chat: Chat, account: Account, by: Account): void {
  const role = chat.members.get(account.id)?.role;
  const leaves = account === by;
  chat.members.delete(account.id);
  forgetCopies(chat, account);
  if (!leaves) chat.barred.add(account.id);

  const staff = [...chat.members.values()].filter(isAdmin);
  if (chat.members.size === 0 || (chat.kind === 'channel' && staff.length === 0)) {
    noteLoss(state, chat, account, leaves);
    removeChat(state, chat);
    notify(state, [account.id], { name: 'conv', data: { c: chat.id } });
    return;
  }
  const heir = staff[0] ?? [...chat.members.values()][0];
  if (role === 'owner' && heir) heir.role = 'owner';

  const people = named(state, [account.id]);
  const noticeBody = chat.kind !== 'channel' && (leaves ? `left:${people}` : `removed:${people}`);
  const message = noticeBody ? notice(state, chat, by.id, noticeBody) : undefined;
  if (!message) changed(state, chat);
  noteLoss(state, chat, account, leaves, message);
  notify(state, [account.id], { name: 'conv', data: { c: chat.id } });
}

/** Removes a member without posting a notice or choosing a new owner. Spaces use this. */
export function dismissMember(state: State, chat: Chat, account: Account, left: boolean): void {
  chat.members.delete(account.id);
  forgetCopies(chat, account);
  noteLoss(state, chat, account, left);
  notify(state, [account.id], { name: 'conv', data: { c: chat.id } });
}

/** The system message is copied, so that it stays readable after the chat has dropped it. */
function noteLoss(
  state: State,
  chat: Chat,
  account: Account,
  left: boolean,
  message?: Message,
): void {
  account.lost.set(chat.id, {
    at: state.clock.now(),
    reason: left ? 'left' : 'removed',
    listed: left,
    notice: message && { ...message },
  });
}

function forgetCopies(chat: Chat, account: Account): void {
  for (const message of chat.messages) dropCopy(message, account.id);
  for (const change of chat.changes) {
    for (const id of account.devices.keys()) change.owedTo.delete(deviceKey(account.id, id));
  }
  for (const device of account.devices.values()) {
    device.acked.delete(chat.id);
    device.refetch.delete(chat.id);
  }
}

/** Deletes the chat for everyone, with all that belongs to it. */
export function removeChat(state: State, chat: Chat): void {
  chat.cancelExpiry?.();
  state.chats.delete(chat.id);
  for (const media of state.media.values()) if (media.chatId === chat.id) media.bytes = undefined;
  for (const [id, entry] of state.scheduled) {
    if (entry.chatId !== chat.id) continue;
    entry.cancelTimer?.();
    state.scheduled.delete(id);
  }
  for (const [id, invite] of state.invites) {
    if (invite.chatId === chat.id) state.invites.delete(id);
  }
  const loss = { at: state.clock.now(), reason: 'deleted', listed: true };
  for (const id of chat.members.keys()) state.accounts.get(id)?.lost.set(chat.id, loss);
  notify(state, chat.members.keys(), { name: 'conv', data: { c: chat.id } });
  for (const follow of chat.followers.values()) follow();
}

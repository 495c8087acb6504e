/** The service's records as one person sees them on one device. */

import { isOnline, sharesPresence } from '../core/events';
import { canGet, deviceKey, isMeantFor, lastSeqFor } from '../messages/copies';
import type { Account, Chat, Device, Media, Member, Message, State } from '../types';
import { isProtected, ownRetention, retentionOf, storageOf } from './inForce';

/**
 * Turns stored accounts, chats, messages and media into the objects sent to a client, without
 * changing the records. The viewer decides the result: the account settles privacy and membership
 * questions, and the device selects the encrypted copies and pending changes. conversationView is
 * the widest view and builds on the others, with messageView for the last message and memberView
 * for the people listed. Without a device, sealed bodies come out empty and the marks for
 * on-device storage are left out.
 */
export interface Viewer {
  me: Account;
  device?: Device;
}

export const iso = (time: number) => new Date(time).toISOString();

/** Empty fields are omitted, as the real service does. */
const orAbsent = <T>(value: T | undefined | null | false | '' | 0): T | undefined =>
  value ? value : undefined;

/**
 * The password itself stays out of the view: it is reduced to whether one is set.
 */
export function accountView(account: Account) {
  const { id, name, username, bio, avatar, phone, email, password } = account;
  return { id, name, username, bio, avatar, phone, email, twoStep: password !== undefined };
}

export const personView = ({ id, name = '', username }: Account) => ({ id, name, username });

export const mediaView = ({ id, mime, name, size }: Media) => ({ id, mime, name, size });

export function messageView(state: State, message: Message, { me, device }: Viewer) {
  const { id, chatId, seq, kind, createdAt, sealed } = message;
  // A channel post is shown as sent by the channel, which hides the author from subscribers.
  // System messages keep their author.
  const isPost = state.chats.get(chatId)?.kind === 'channel' && kind !== 'system';
  const media = message.mediaId ? state.media.get(message.mediaId) : undefined;
  // A sealed message holds separate copies by account and device. If this device has none, the
  // body is empty but the message is still marked as encrypted, unless it was deleted.
  const copy = device && sealed?.copies.get(deviceKey(me.id, device.id));
  return {
    id,
    conversationId: chatId,
    senderId: isPost ? chatId : message.authorId,
    kind,
    body: sealed ? (copy ?? '') : message.body,
    createdAt: iso(createdAt),
    seq,
    media: media && mediaView(media),
    replyTo: message.replyTo,
    forwarded: orAbsent(message.forwarded),
    edited: orAbsent(message.edited),
    deleted: orAbsent(message.deleted),
    reactions: message.reactions.size ? Object.fromEntries(message.reactions) : undefined,
    enc: sealed && !message.deleted ? true : undefined,
    fromDevice: sealed?.fromDevice,
    silent: orAbsent(message.silent),
  };
}

export function conversationView(state: State, chat: Chat, viewer: Viewer) {
  const { me, device } = viewer;
  // The cast is a precondition: the viewer must be a member, since the fields below read this
  // record without a check.
  const mine = chat.members.get(me.id) as Member;
  // Searches from the end for a message that this viewer can get, so the preview may be older than
  // the chat's newest message.
  const last = chat.messages.findLast(canGet(state, chat, mine, device));
  // Groups, channels and spaces hold protection and retention on the chat, while in a direct chat
  // each person has their own.
  const isPlain = chat.kind !== 'direct';
  return {
    id: chat.id,
    kind: chat.kind,
    title: chat.title,
    spaceType: chat.space?.type,
    role: chat.space && mine.role,
    about: isPlain ? chat.about : undefined,
    avatar: chat.avatar,
    createdAt: iso(chat.createdAt),
    last: last && messageView(state, last, viewer),
    lastSeq: lastSeqFor(chat, mine),
    unread: unreadOf(chat, mine),
    rev: chat.rev,
    pinnedId: chat.pinnedId,
    e2ee: orAbsent(chat.e2ee),
    frozen: orAbsent(chat.frozen),
    muted: orAbsent(mine.muted),
    pinned: orAbsent(mine.pinned),
    archived: orAbsent(mine.archived),
    hidden: orAbsent(mine.hidden),
    protect: { own: isPlain ? chat.protect : mine.protect, effective: isProtected(chat) },
    historyShare: orAbsent(chat.historyShare),
    clearedSeq: orAbsent(chat.clearedSeq),
    subscribers:
      chat.kind === 'channel' && mine.role !== 'member' ? subscribersOf(chat).length : undefined,
    members: listedMembers(chat, me).map((member) => memberView(state, chat, member, me)),
    ...scheduledMarks(state, chat, me),
    ...storageMarks(state, chat, mine, device),
  };
}

function storageMarks(state: State, chat: Chat, mine: Member, device?: Device) {
  const storage = storageOf(state, chat, mine);
  const others = [...chat.members.values()].filter((member) => member !== mine);
  // Refetch and change marks concern messages kept on a device, so they need both that storage
  // setting and a known device.
  const onDevice = storage === 'device' && device !== undefined;
  return {
    settings: {
      retention: chat.kind === 'direct' ? mine.retention : chat.retention,
      storage: mine.storage,
      ownRetention: ownRetention(state, chat, mine),
      effective: { retention: retentionOf(state, chat), storage },
    },
    othersOnDevice: orAbsent(others.some((other) => storageOf(state, chat, other) === 'device')),
    refetch: orAbsent(onDevice && device.refetch.has(chat.id)),
    changes: orAbsent(onDevice && hasChanges(chat, deviceKey(mine.userId, device.id))),
  };
}

export const hasChanges = (chat: Chat, device: string) =>
  chat.changes.some((change) => change.owedTo.has(device));

function scheduledMarks(state: State, chat: Chat, me: Account) {
  // Other members' scheduled messages are left out, so nobody learns from the view that somebody
  // else has one waiting.
  const waiting = [...state.scheduled.values()].filter(
    (entry) => entry.chatId === chat.id && entry.userId === me.id,
  );
  return {
    scheduled: orAbsent(waiting.length),
    scheduleFailed: orAbsent(waiting.some((entry) => entry.failed)),
  };
}

/**
 * The owner and admins of a channel are not counted as subscribers.
 */
export const subscribersOf = (chat: Chat) =>
  [...chat.members.values()].filter((one) => one.role === 'member');

/** Subscribers of a channel don't see each other. */
function listedMembers(chat: Chat, me: Account): Member[] {
  const members = [...chat.members.values()];
  if (chat.kind !== 'channel') return members;
  // The viewer stays in the list even as a subscriber, so that they can find their own entry.
  return members.filter((member) => member.role !== 'member' || member.userId === me.id);
}

function unreadOf(chat: Chat, mine: Member): number {
  let unread = 0;
  // Sequence numbers start at 1, so a mark also serves as the index of the first message after it.
  // With a read mark of 5 and a cleared mark of 8, counting starts at index 8, which is message 9.
  for (const message of chat.messages.slice(Math.max(mine.lastReadSeq, chat.clearedSeq))) {
    const counts = message.kind !== 'system' && message.kind !== 'op' && !message.silent;
    // A person's own messages and those withheld from them don't raise the count.
    if (counts && message.authorId !== mine.userId && isMeantFor(mine, message)) unread += 1;
  }
  return unread;
}

function memberView(state: State, chat: Chat, member: Member, me: Account) {
  const account = state.accounts.get(member.userId) as Account;
  const isMe = account === me;
  // Read receipts work both ways: a viewer who turned theirs off doesn't see those of others. A
  // hidden mark is sent as 0, and the unseen ranges are dropped with it.
  const showsReads = isMe || (account.privacy.readReceipts && me.privacy.readReceipts);
  const showsPresence = !isMe && sharesPresence(account, me);
  const online = showsPresence && isOnline(state, account);
  const showsPhoto = isMe || account.privacy.photo !== 'nobody';
  return {
    userId: account.id,
    name: account.name ?? '',
    username: account.username,
    bio: account.bio,
    avatar: showsPhoto ? account.avatar : undefined,
    role: member.role,
    lastReadSeq: showsReads ? member.lastReadSeq : 0,
    unseen: showsReads ? unseenBy(chat, member) : undefined,
    online: orAbsent(online),
    lastSeen: showsPresence && !online && account.lastSeen ? iso(account.lastSeen) : undefined,
    blocked: orAbsent(me.blocked.has(account.id)),
  };
}

/** Messages below the read mark that this member never got: sent before they joined, or blocked. */
function unseenBy(chat: Chat, member: Member): [number, number][] | undefined {
  // Ranges include both ends. With fromSeq 3, a read mark of 9 and 4, 5, 8 and 12 withheld, the
  // first range grows from 1–3 to 1–5, 8 becomes a range of its own, and 12 ends the loop.
  const ranges: [number, number][] = member.fromSeq > 0 ? [[1, member.fromSeq]] : [];
  for (const seq of member.withheld) {
    // Stopping here relies on the set holding its numbers in ascending order, as does the merging
    // below.
    if (seq > member.lastReadSeq) break;
    const range = ranges.at(-1);
    if (range && range[1] === seq - 1) range[1] = seq;
    else ranges.push([seq, seq]);
  }
  return chat.kind !== 'channel' && ranges.length > 0 ? ranges : undefined;
}

/**
 * Tracks for which members the server still keeps a message. For a member who stores the chat on
 * devices, it is dropped once all of their devices have it.
 */
import { storageOf } from '../chats/inForce';
import type { Account, Chat, Device, Member, Message, State } from '../types';

export const deviceKey = (userId: string, deviceId: string) => `${userId}/${deviceId}`;

/** Whether the message was ever meant for this member. */
export const isMeantFor = (member: Member, message: Message) =>
  message.seq > member.fromSeq && !member.withheld.has(message.seq);

export function lastSeqFor(chat: Chat, member: Member): number {
  return chat.messages.findLast((message) => isMeantFor(member, message))?.seq ?? 0;
}

/** The sequence number up to which this device needs no more messages. */
const heldUpTo = (device: Device, chat: Chat) =>
  device.refetch.has(chat.id) ? 0 : (device.acked.get(chat.id) ?? 0);

/** Tells which messages this member can still get on this device. */
export function canGet(state: State, chat: Chat, member: Member, device?: Device) {
  const onDevice = device && storageOf(state, chat, member) === 'device';
  const above = onDevice ? heldUpTo(device, chat) : 0;
  return (message: Message) => message.seq > above && message.keptFor.has(member.userId);
}

/** Drops the copies that all devices of this person have. Without a device nothing is dropped. */
export function releaseCopies(state: State, chat: Chat, account: Account): void {
  const member = chat.members.get(account.id);
  if (!member || storageOf(state, chat, member) !== 'device') return;
  const lowest = heldByAll(state, chat, account);
  for (const message of chat.messages.slice(member.fromSeq, lowest)) dropCopy(message, account.id);
}

function heldByAll(state: State, chat: Chat, account: Account): number {
  let lowest = account.devices.size === 0 ? 0 : Number.POSITIVE_INFINITY;
  for (const device of account.devices.values()) lowest = Math.min(lowest, heldUpTo(device, chat));
  // A session that hasn't sent its device id yet counts as a device without any messages.
  for (const session of state.sessions.values()) {
    if (session.userId === account.id && !session.deviceId) return 0;
  }
  return lowest;
}

export function dropCopy(message: Message, userId: string): void {
  if (message.keptFor.delete(userId) && message.keptFor.size === 0) makeStub(message);
}

/** Repeats, unread counts, votes and later changes still need the rest of the record. */
export function makeStub(message: Message): void {
  message.keptFor.clear();
  message.sealed?.copies.clear();
  message.reactions.clear();
  message.body = '';
}

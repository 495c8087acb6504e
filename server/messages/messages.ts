/** The messages of a chat: reading pages, sending, and what can be done to a message later. */

import { storageOf } from '../chats/inForce';
import { chatOf, chatToChange, isAdmin, refuseInSpace } from '../chats/membership';
import { messageView } from '../chats/views';
import { changed } from '../core/events';
import { flag, newId, queryNumber, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Chat, Member, Message, State } from '../types';
import { editMessage, eraseMessage, react } from './changes';
import { canGet, isMeantFor } from './copies';
import { plainBody, send, sentBefore } from './sending';

export const messageRoutes = [
  route('GET /v1/conversations/:chat/messages', page),
  route('POST /v1/conversations/:chat/messages', post),
  route('PATCH /v1/conversations/:chat/messages/:message', edit),
  route('DELETE /v1/conversations/:chat/messages/:message', remove),
  route('POST /v1/conversations/:chat/messages/:message/reactions', (call) => {
    // The client's seq is in the body here; a delete has it in the query.
    const { chat, message } = messageToChange(call, call.body.seq !== undefined);
    // messageToChange lets deleted messages through, because deleting twice is allowed; a reaction
    // has to check for itself.
    if (message.deleted) refuse('not_found');
    if (chat.frozen) refuse('group_frozen');
    const emoji = text(call.body, 'emoji', 64);
    if (!emoji) refuse('invalid_request');
    react(call.state, chat, message, call.me, { emoji, on: flag(call.body, 'on') });
    return undefined;
  }),
  route('PUT /v1/conversations/:chat/pin', pin),
];

/** Ascending; fewer than `limit` means that the history ends here. */
function page(call: Call) {
  const { state, query } = call;
  const { chat, member } = chatOf(call);
  const limit = queryNumber(query, 'limit', 50, state.limits.pageSize);
  // One past the newest seq. A message's seq is its index plus one, so messages must never be
  // removed from the array, only emptied.
  const end = chat.messages.length + 1;
  const mine = canGet(state, chat, member, call.device);
  const taken: Message[] = [];
  const take = (seq: number) => {
    const message = chat.messages[seq - 1];
    // Messages that this member or device can't get are skipped without counting towards the
    // limit, so the loops go on until the page is full or the history ends.
    if (message && mine(message)) taken.push(message);
  };
  if (query.has('after')) {
    const after = queryNumber(query, 'after', 0, end);
    // With three messages and after = 1, this takes 2 and 3.
    for (let seq = after + 1; seq < end && taken.length < limit; seq++) take(seq);
  } else {
    // A missing or zero `before` means the newest page. With five messages and a limit of 2, the
    // loop takes 5 and 4, and reversing puts them in ascending order.
    const before = queryNumber(query, 'before', 0, end) || end;
    for (let seq = before - 1; seq > 0 && taken.length < limit; seq--) take(seq);
    taken.reverse();
  }
  return { messages: taken.map((message) => messageView(state, message, call)) };
}

/** Check for a repeated id first, because the response to the first attempt may have been lost. */
function post(call: Call) {
  const { state, ids, body } = call;
  const before = sentBefore(state, ids.chat ?? '', call, newId(body.id));
  // Only a new id gets as far as chatOf and send; a repeat is answered with the message already
  // stored.
  const message = before ?? send(state, chatOf(call).chat, call, body);
  return messageView(state, message, call);
}

function edit(call: Call) {
  const { state, me, body } = call;
  const { chat, message } = messageOf(call);
  // Unlike reactions and deletes, an edit isn't forwarded to devices: once no copy is kept here,
  // it is refused even if the client names the seq.
  if (message.deleted || message.keptFor.size === 0) refuse('not_found');
  if (message.authorId !== me.id || message.kind === 'system') refuse('forbidden');
  if (chat.frozen) refuse('group_frozen');
  if (message.sealed || message.poll || chat.e2ee) refuse('conflict');
  const next = plainBody(state, chat, body, message.mediaId !== undefined);
  // Sending the same text again isn't an edit and just returns the message as it is.
  if (next !== message.body) editMessage(state, chat, message, next);
  return messageView(state, message, call);
}

function remove(call: Call) {
  const { chat, member, message } = messageToChange(call, call.query.has('seq'));
  // Being an admin gives no right over the other person's messages in a direct chat; there only
  // the author can delete.
  const mayDelete = message.authorId === call.me.id || (chat.kind !== 'direct' && isAdmin(member));
  if (!mayDelete || message.kind === 'system') refuse('forbidden');
  // A repeated delete succeeds without queuing or announcing a second change.
  if (!message.deleted) eraseMessage(call.state, chat, message, call.me);
  return undefined;
}

function pin(call: Call) {
  const { chat, member } = chatToChange(call);
  const messageId = text(call.body, 'messageId', 64);
  // Searches this chat only, so the id of a message elsewhere counts as not found.
  const message = chat.messages.find((one) => one.id === messageId);
  if (messageId && (!message || !isMeantFor(member, message) || message.deleted))
    refuse('not_found');
  // An empty messageId skips the checks above and removes the pin.
  chat.pinnedId = messageId || undefined;
  changed(call.state, chat);
  return undefined;
}

function messageOf(call: Call): { chat: Chat; member: Member; message: Message } {
  const { chat, member } = chatOf(call);
  refuseInSpace(chat);
  const message = call.state.messages.get(call.ids.message ?? '');
  // A message from another chat, or one withheld from this member, is answered like one that
  // doesn't exist.
  const isThere = message?.chatId === chat.id && isMeantFor(member, message);
  return message && isThere ? { chat, member, message } : refuse('not_found');
}

/**
 * If only devices still have the message, the change is forwarded to them. The client confirms that
 * by sending `seq`; without it the request is refused.
 */
function messageToChange(call: Call, namesSeq: boolean) {
  const found = messageOf(call);
  const { chat, message } = found;
  // While the server keeps a copy for anyone, the change is made here and seq isn't needed.
  if (message.keptFor.size > 0) return found;
  // No copy is left here. If the message was cleared, or no member stores on devices, nobody could
  // apply a forwarded change. With clearedSeq 4, message 4 is refused and message 5 may go on.
  if (message.seq <= chat.clearedSeq || !isOnDevices(call.state, chat)) refuse('not_found');
  return namesSeq ? found : refuse('device_storage');
}

/**
 * One member with device storage is enough, whatever the others have chosen.
 */
const isOnDevices = (state: State, chat: Chat) =>
  [...chat.members.values()].some((member) => storageOf(state, chat, member) === 'device');

/** Validates a message from a user: who may write in the chat, and what the message may contain. */

import { isAdmin } from '../chats/membership';
import type { Viewer } from '../chats/views';
import {
  type Body,
  codePoints,
  newId,
  optionalText,
  record,
  text,
  wholeNumber,
} from '../core/input';
import { refuse } from '../core/refusal';
import { isSpace } from '../spaces/access';
import { sendOp } from '../spaces/log';
import type { Chat, Member, Message, Poll, State } from '../types';
import { isPicture } from './fileTypes';
import { append } from './posting';
import { sealedCopies } from './sealing';

/**
 * Inclusive: a poll with exactly 100 options is accepted.
 */
const mostPollOptions = 100;

/**
 * The sender must already be known as a member, because the cast hides a missing entry. Frozen
 * chats refuse everyone, the owner too, and a channel takes messages from its admins alone.
 */
export function checkMayWrite(state: State, chat: Chat, { me }: Viewer): void {
  const mine = chat.members.get(me.id) as Member;
  if (chat.frozen) refuse('group_frozen');
  if (chat.kind === 'channel' && !isAdmin(mine)) refuse('forbidden');
  if (mine.role === 'viewer') refuse('forbidden');
  if (chat.kind !== 'direct') return;
  const others = [...chat.members.keys()].filter((id) => id !== me.id);
  // Looks at the sender's own block list, and just in direct chats. A blocked id whose account no
  // longer exists doesn't stop the message.
  if (others.some((id) => me.blocked.has(id) && state.accounts.has(id))) refuse('blocked');
}

/** A plain text never enters an encrypted chat: devices would show it as locked. */
export function plainBody(state: State, chat: Chat, body: Body, mayBeEmpty = false): string {
  if (chat.e2ee) refuse('e2ee_required');
  if (isSpace(chat)) refuse('invalid_op', { message: 'a space takes only operations' });
  const sent = text(body, 'body');
  if (codePoints(sent) > state.limits.messageCodePoints) {
    refuse('invalid_request', { message: 'the message is too long' });
  }
  // Trimming serves the check alone: the text is returned with its outer spaces. Only a message
  // with media may be blank.
  if (!sent.trim() && !mayBeEmpty) refuse('invalid_request', { message: 'the message is empty' });
  return sent;
}

/** The same id from the same sender is the same message, whatever else has changed since. */
export function sentBefore(state: State, chatId: string, { me }: Viewer, id: string) {
  // Undefined means the id is free. An id used by another sender, or by the same sender in another
  // chat, is a conflict and not a repeat.
  const message = state.messages.get(id);
  if (!message) return undefined;
  const isSame = message.authorId === me.id && message.chatId === chatId;
  return isSame ? message : refuse('conflict', { message: 'this id is taken' });
}

/**
 * Spaces branch off first, since their log has its own checks of role and size. For other chats
 * the right to write is settled before the content is read.
 */
export function send(state: State, chat: Chat, sender: Viewer, body: Body): Message {
  if (isSpace(chat)) return sendOp(state, chat, sender.me.id, body);
  checkMayWrite(state, chat, sender);
  if (body.kind === 'op') refuse('invalid_op', { message: 'only spaces take operations' });
  const mediaId = optionalText(body, 'mediaId', 64) || undefined;
  const media = mediaId ? state.media.get(mediaId) : undefined;
  // Media needs its bytes and must belong to this chat. An id from another chat gets the same
  // answer as an unknown one.
  if (mediaId && (!media?.bytes || media.chatId !== chat.id)) {
    // It must be a 400, which makes the client upload the file again.
    refuse('invalid_request', { message: 'no such media' });
  }
  // The presence of `ciphers` decides, even if the list is empty. A mismatch with the chat is
  // refused either way: `plainBody` rejects encrypted chats and `sealedCopies` rejects the others.
  const isSealed = body.ciphers !== undefined;
  return append(state, chat, {
    id: newId(body.id),
    authorId: sender.me.id,
    kind: media ? (isPicture(media.mime) ? 'image' : 'file') : 'text',
    body: isSealed ? '' : plainBody(state, chat, body, media !== undefined),
    sealed: isSealed ? sealedCopies(state, chat, sender, body) : undefined,
    mediaId,
    replyTo: optionalText(body, 'replyTo', 64) || undefined,
    forwarded: body.forwarded === true,
    silent: isSealed && body.silent === true,
    poll: body.poll ? pollIn(record(body.poll, 'poll')) : undefined,
  });
}

function pollIn(body: Body): Poll {
  // The poll keeps just the number of options, not their wording.
  const options = wholeNumber(body, 'options');
  if (options < 1 || options > mostPollOptions) refuse('invalid_request');
  return { options, multiple: body.multiple === true, closed: false, votes: new Map() };
}

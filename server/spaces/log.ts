/**
 * The log of a space. The server checks an operation's envelope and its sender's role, numbers it
 * and keeps it for ever. It never replays: what an operation means is up to the clients.
 */

import { type Body, newId, record } from '../core/input';
import { refuse } from '../core/refusal';
import { append } from '../messages/posting';
import type { Message, Role, State } from '../types';
import type { SpaceChat } from './access';
import type { SpaceType } from './types';

const opKinds: unknown[] = ['put', 'del', 'void', 'snapshot'];

function parseOp(text: string): Body {
  try {
    const op = record(JSON.parse(text), 'the operation');
    if (text.startsWith('{"v":') && opKinds.includes(op.t)) return op;
  } catch {
    // Refused below, like every other malformed operation.
  }
  return refuse('invalid_op');
}

function maySend(role: Role | undefined, type: SpaceType, { t, e }: Body): boolean {
  if (role === 'owner' || role === 'admin') return true;
  if (role === 'editor') return t !== 'snapshot';
  if (type === 'form') return e === 'response' && (t === 'put' || t === 'del');
  return type === 'draw' && e === 'mix' && t === 'put';
}

/** Stores an operation without checks, also for writers inside the server such as a webhook. */
export function appendOp(
  state: State,
  chat: SpaceChat,
  op: Pick<Message, 'id' | 'authorId' | 'body'>,
): Message {
  if (chat.messages.length >= state.limits.spaceRecords) refuse('space_records_full');
  return append(state, chat, { ...op, kind: 'op' });
}

export function sendOp(state: State, chat: SpaceChat, authorId: string, sent: Body): Message {
  const { kind, body, ciphers } = sent;
  if (chat.frozen) refuse('group_frozen');
  if (ciphers !== undefined) refuse('space_no_e2ee');
  if (kind !== 'op' || typeof body !== 'string') return refuse('invalid_op');
  if (body.length > state.limits.opLength) refuse('message_too_large');
  if (!maySend(chat.members.get(authorId)?.role, chat.space.type, parseOp(body)))
    refuse('forbidden');
  return appendOp(state, chat, { id: newId(sent.id), authorId, body });
}

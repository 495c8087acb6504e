/**
 * Simulated users. They send the same requests as an app would, so the same events go out. They
 * have no keys, so an encrypted chat needs a second real client.
 */

import { serverId } from '../core/ids';
import { type Body, optionalText, text } from '../core/input';
import { refuse } from '../core/refusal';
import type { Account, State } from '../types';
import { startAutoReplies } from './autoReplies';
import { createScriptedRequests } from './scriptedRequests';

/**
 * `act` carries out one command for one person: `body.do` picks the action, and the other fields
 * are its arguments. It resolves with the route's answer and rejects with the route's refusal.
 */
export interface ScriptedPeople {
  act(person: Account, body: Body): Promise<unknown>;
}

/**
 * Commands and automatic replies share one `ask`, so a person keeps the same session for both.
 */
export function createScriptedPeople(state: State): ScriptedPeople {
  const ask = createScriptedRequests(state);
  startAutoReplies(state, ask);

  // Gives the path prefix of the chat. Without `chat`, it asks for a direct chat with the user in
  // `to`.
  async function chatIn(person: Account, body: Body): Promise<string> {
    if (body.chat !== undefined) return `/v1/conversations/${text(body, 'chat')}`;
    const memberIds = [text(body, 'to')];
    const chat = await ask(person, 'POST /v1/conversations', { kind: 'direct', memberIds });
    return `/v1/conversations/${chat.id}`;
  }

  // Looks up the person's current call first, so a command needs no call id.
  async function onCall(person: Account, action: string): Promise<Body> {
    const { call } = await ask(person, 'GET /v1/calls/active');
    if (!call) refuse('not_found', { message: 'no call rings or runs' });
    return ask(person, `POST /v1/calls/${(call as Body).id}/${action}`, { p2p: true });
  }

  async function act(person: Account, body: Body): Promise<unknown> {
    // A function, so that `message` is required only by the actions that use it.
    const message = () => text(body, 'message');
    // Only a literal `false` switches off; a missing `on` counts as true.
    const on = body.on !== false;
    switch (body.do) {
      case 'join':
        return ask(person, 'POST /v1/invites/accept', { token: text(body, 'token') });
      case 'block':
        return ask(person, `${on ? 'PUT' : 'DELETE'} /v1/me/blocks/${text(body, 'user')}`);
      case 'call': {
        const { mode = 'voice', chat: conversationId } = body;
        const calleeIds = [text(body, 'to')];
        return ask(person, 'POST /v1/calls', { calleeIds, mode, conversationId, p2p: true });
      }
      case 'answer':
        return onCall(person, 'accept');
      case 'decline':
        return onCall(person, 'decline');
      case 'hangUp':
        return onCall(person, 'end');
    }
    // The actions above need no chat. Those below all do, so it is resolved once here.
    const chat = await chatIn(person, body);
    switch (body.do) {
      case 'type':
        return ask(person, `POST ${chat}/typing`, { on });
      case 'say': {
        // A test that later edits or deletes the message can choose its id here.
        const id = optionalText(body, 'messageId') ?? serverId('m');
        const { replyTo } = body;
        return ask(person, `POST ${chat}/messages`, { id, body: text(body, 'text'), replyTo });
      }
      case 'read':
        // Without `seq`, the mark is set as high as possible, to cover the whole chat.
        return ask(person, `POST ${chat}/read`, { seq: body.seq ?? Number.MAX_SAFE_INTEGER });
      case 'react':
        return ask(person, `POST ${chat}/messages/${message()}/reactions`, {
          emoji: text(body, 'emoji'),
          on,
        });
      case 'edit':
        return ask(person, `PATCH ${chat}/messages/${message()}`, { body: text(body, 'text') });
      case 'delete':
        return ask(person, `DELETE ${chat}/messages/${message()}`);
      case 'leave':
        return ask(person, `DELETE ${chat}/members/me`);
    }
    return refuse('invalid_request', { message: `people can't "${body.do}"` });
  }

  return { act };
}

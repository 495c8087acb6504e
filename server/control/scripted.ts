/**
 * Simulated users. They send the same requests as an app would, so the same events go out. They
 * have no keys, so an encrypted chat needs a second real client.
 */

import { signIn } from '../account/sessions';
import { dispatch } from '../core/dispatch';
import { serverId } from '../core/ids';
import { type Body, optionalText, text } from '../core/input';
import { Refusal, refuse } from '../core/refusal';
import type { Account, Chat, State } from '../types';

const readAfterMs = 700;
const typeForMs = 1000;

const answers = [
  'Halo! Senang dengar kabar darimu 😊',
  'Good point, let me think about it.',
  'Siap, nanti aku kabari ya.',
  'Haha, that made my day!',
  'Oke 👍',
  'Tell me more?',
];

export interface ScriptedPeople {
  act(person: Account, body: Body): Promise<unknown>;
}

export function createScriptedPeople(state: State): ScriptedPeople {
  const tokens = new Map<string, string>();
  const attending = new Set<string>();
  let answered = 0;

  function tokenOf(person: Account): string {
    const known = tokens.get(person.id);
    if (known && state.accessTokens.has(known)) return known;
    const { accessToken } = signIn(state, person, 'script');
    const token = state.accessTokens.get(accessToken);
    if (token) token.expiresAt = Number.POSITIVE_INFINITY;
    tokens.set(person.id, accessToken);
    return accessToken;
  }

  async function ask(person: Account, address: string, body: object = {}): Promise<Body> {
    const [method = '', path = ''] = address.split(' ');
    const response = dispatch(state, {
      method,
      url: new URL(path, 'http://localhost'),
      headers: new Headers({ Authorization: `Bearer ${tokenOf(person)}` }),
      bytes: new TextEncoder().encode(JSON.stringify(body)),
    });
    const answer = response.status === 204 ? {} : ((await response.json()) as Body);
    if (response.ok) return answer;
    const { code, message } = answer.error as { code: string; message: string };
    throw new Refusal(code, { status: response.status, message });
  }

  /** Marks the chat as read, types for a second, then replies. */
  function attend(person: Account, chat: Chat): void {
    const key = `${person.id} ${chat.id}`;
    const isWaiting = () => {
      const last = chat.messages.at(-1);
      const author = state.accounts.get(last?.authorId ?? '');
      const isNew = last && last.seq > (chat.members.get(person.id)?.lastReadSeq ?? last.seq);
      return isNew && author && !author.script && last.kind !== 'system' && !chat.e2ee;
    };
    if (attending.has(key) || !isWaiting()) return;
    attending.add(key);
    const path = `/v1/conversations/${chat.id}`;
    const quietly = (work: () => Promise<unknown>) => () =>
      work().catch(() => attending.delete(key));

    const answer = quietly(async () => {
      await ask(person, `POST ${path}/typing`, { on: false });
      const body = answers[answered++ % answers.length];
      await ask(person, `POST ${path}/messages`, { id: serverId('m'), body });
      attending.delete(key);
      attend(person, chat);
    });
    const read = quietly(async () => {
      await ask(person, `POST ${path}/read`, { seq: chat.messages.length });
      await ask(person, `POST ${path}/typing`, { on: true });
      state.clock.at(state.clock.now() + typeForMs, answer);
    });
    state.clock.at(state.clock.now() + readAfterMs, read);
  }

  state.onEvent = (userIds, event) => {
    if (event.name !== 'conv') return;
    const chat = state.chats.get(event.data.c);
    for (const id of userIds) {
      const person = state.accounts.get(id);
      if (chat && person?.script?.auto) attend(person, chat);
    }
  };

  async function chatIn(person: Account, body: Body): Promise<string> {
    if (body.chat !== undefined) return `/v1/conversations/${text(body, 'chat')}`;
    const memberIds = [text(body, 'to')];
    const chat = await ask(person, 'POST /v1/conversations', { kind: 'direct', memberIds });
    return `/v1/conversations/${chat.id}`;
  }

  async function onCall(person: Account, action: string): Promise<Body> {
    const { call } = await ask(person, 'GET /v1/calls/active');
    if (!call) refuse('not_found', { message: 'no call rings or runs' });
    return ask(person, `POST /v1/calls/${(call as Body).id}/${action}`, { p2p: true });
  }

  async function act(person: Account, body: Body): Promise<unknown> {
    const message = () => text(body, 'message');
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
    const chat = await chatIn(person, body);
    switch (body.do) {
      case 'type':
        return ask(person, `POST ${chat}/typing`, { on });
      case 'say': {
        const id = optionalText(body, 'messageId') ?? serverId('m');
        const { replyTo } = body;
        return ask(person, `POST ${chat}/messages`, { id, body: text(body, 'text'), replyTo });
      }
      case 'read':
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

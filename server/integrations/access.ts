/** The checks that incoming webhooks, bots and outgoing webhooks share. */
import { chatToChange } from '../chats/membership';
import { codePoints, collapseSpaces, text } from '../core/input';
import { refuse } from '../core/refusal';
import type { Call } from '../core/routes';
import type { Chat } from '../types';
import type { Bot } from './types';

const mostNameCodePoints = 40;

export function nameIn({ body }: Call): string {
  const name = collapseSpaces(text(body, 'name'));
  return name && codePoints(name) <= mostNameCodePoints ? name : refuse('invalid_request');
}

/** A group in which the caller is an admin. */
export function managedGroup(call: Call, chatId = call.ids.chat ?? ''): Chat {
  const { chat } = chatToChange({ ...call, ids: { chat: chatId } });
  return chat.kind === 'group' ? chat : refuse('forbidden');
}

/** The same, where the server has to read or write messages. */
export function plainGroup(call: Call, chatId?: string): Chat {
  const chat = managedGroup(call, chatId);
  return chat.e2ee ? refuse('invalid_request', { message: 'the group is encrypted' }) : chat;
}

export function ownBot({ state, me }: Call, botId = ''): Bot {
  const bot = state.integrations.bots.get(botId);
  return bot?.ownerId === me.id ? bot : refuse('not_found');
}

/** Deletes messages older than the chat's retention period, including undelivered ones. */

import { retentionOf } from '../chats/inForce';
import { changed } from '../core/events';
import type { Chat, State } from '../types';
import { makeStub } from './copies';
import { dropMediaOf } from './mediaStore';

/**
 * Schedules the expiry of the oldest message. Call it whenever that message or the period changes.
 */
export function planExpiry(state: State, chat: Chat): void {
  chat.cancelExpiry?.();
  chat.cancelExpiry = undefined;
  const retentionMs = retentionOf(state, chat) * 1000;
  const oldest = retentionMs > 0 && chat.messages.find((message) => message.keptFor.size > 0);
  if (!oldest) return;
  chat.cancelExpiry = state.clock.at(oldest.createdAt + retentionMs, () => expire(state, chat));
}

function expire(state: State, chat: Chat): void {
  const limit = state.clock.now() - retentionOf(state, chat) * 1000;
  for (const message of chat.messages) {
    if (message.createdAt > limit) break;
    makeStub(message);
    dropMediaOf(state, message);
  }
  changed(state, chat);
  planExpiry(state, chat);
}

/** Search over the plain messages that the server still keeps for the asking user. */

import { messageView } from '../chats/views';
import { route } from '../core/routes';
import type { Message } from '../types';

export const searchRoutes = [
  route('GET /v1/search', (call) => {
    const { state, me, query } = call;
    const wanted = (query.get('q') ?? '').trim().toLowerCase();
    // Every body contains the empty string, so a blank query would otherwise match all kept
    // messages.
    if (!wanted) return { hits: [] };
    // Sealed messages are stored with an empty body, so they can't match.
    const fits = (message: Message) =>
      message.kind !== 'system' &&
      message.kind !== 'op' &&
      message.keptFor.has(me.id) &&
      message.body.toLowerCase().includes(wanted);
    // Newest first, with the higher `seq` winning a tie. The cut comes after the sort, so a full
    // result loses the oldest hits.
    const found = [...state.chats.values()]
      .filter((chat) => chat.members.has(me.id))
      .flatMap((chat) => chat.messages.filter(fits))
      .sort((a, b) => b.createdAt - a.createdAt || b.seq - a.seq)
      .slice(0, state.limits.searchHits);
    return {
      hits: found.map((message) => {
        const { id, conversationId, seq, senderId, body, createdAt } = messageView(
          state,
          message,
          call,
        );
        return { id, conversationId, seq, senderId, body, createdAt };
      }),
    };
  }),
];

/** The data export: the account, and the messages that the server keeps for it in plain text. */
import { accountView, iso } from '../chats/views';
import { type Call, route } from '../core/routes';
import { canGet } from '../messages/copies';
import { isSpace } from '../spaces/access';
import type { Chat } from '../types';

/**
 * Gathers the caller's account, privacy, blocked ids and chats into one answer. Each chat the
 * caller belongs to gets an entry from conversationOf, which filters its messages.
 */
export const exportRoutes = [route('GET /v1/me/export', exportData)];

function exportData(call: Call) {
  const { state, me } = call;
  const chats = [...state.chats.values()].filter((chat) => chat.members.has(me.id));
  return {
    exportedAt: iso(state.clock.now()),
    account: { ...accountView(me), createdAt: iso(me.createdAt) },
    privacy: me.privacy,
    blocked: [...me.blocked],
    conversations: chats.map((chat) => conversationOf(call, chat)),
  };
}

function conversationOf({ state, me }: Call, chat: Chat) {
  // Gives undefined once an account is deleted.
  const nameOf = (userId: string) => state.accounts.get(userId)?.name;
  // A space still appears with its title, but with no messages. Elsewhere canGet filters for this
  // member first, then sealed, deleted and system messages drop out. Of an attachment only the
  // name is exported.
  const messages = (isSpace(chat) ? [] : chat.messages)
    .filter(canGet(state, chat, chat.members.get(me.id)!))
    .filter(({ sealed, deleted, kind }) => !sealed && !deleted && kind !== 'system')
    .map(({ id, authorId, createdAt, body, mediaId }) => ({
      id,
      // Posts come from the channel, not from the admin who wrote them.
      author: chat.kind === 'channel' ? undefined : nameOf(authorId),
      createdAt: iso(createdAt),
      body,
      attachment: mediaId && state.media.get(mediaId)?.name,
    }));
  // A chat with no other member falls back to the caller, so a direct chat with oneself carries
  // one's own name.
  const peerId = [...chat.members.keys()].find((id) => id !== me.id) ?? me.id;
  const title = chat.kind === 'direct' ? nameOf(peerId) : chat.title;
  return { id: chat.id, kind: chat.kind, title, messages };
}

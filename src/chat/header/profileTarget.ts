/** The profile that the header of a conversation opens, if there is one. */
import type { ChatScreenProps } from '#/chat/types';
import type { ProfileTarget } from '#/model/people/person';

export function profileTarget({ chat, onProfile }: ChatScreenProps): ProfileTarget | undefined {
  if (!onProfile || !chat.live) return undefined;
  if (chat.type !== 'private') return { kind: 'chat', chatId: chat.id };
  const userId = chat.memberIds[0];
  return userId ? { kind: 'person', userId, chatId: chat.id } : undefined;
}

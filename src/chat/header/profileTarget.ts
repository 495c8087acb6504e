/** The profile that the header of a conversation opens, if there is one. */
import { abilitiesIn } from '#/chat/abilities';
import type { ProfileTarget } from '#/model/people/person';
import type { ChatRow } from '#/model/records';

export function profileTarget(chat: ChatRow): ProfileTarget | undefined {
  if (!abilitiesIn(chat).seeProfiles) return undefined;
  if (chat.type !== 'private') return { kind: 'chat', chatId: chat.id };
  const userId = chat.memberIds[0];
  return userId ? { kind: 'person', userId, chatId: chat.id } : undefined;
}

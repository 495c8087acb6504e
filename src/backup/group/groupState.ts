/** What the group history screens look up through their access. */
import type { GroupHistoryAccess } from '#/backup/types';
import type { ChatId, UserId } from '#/base/ids';
import { nameOf } from '#/model/people/people';

export const memberName = ({ meId, myName }: GroupHistoryAccess, userId: UserId) =>
  userId === meId ? myName : nameOf(userId);

/** `chat` is missing when the user has left the group meanwhile. */
export function currentGroup({ context }: GroupHistoryAccess, chatId: ChatId) {
  const { chats, serverNow } = context();
  return { chat: chats.find(({ id }) => id === chatId), serverNow };
}

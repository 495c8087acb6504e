/** What the group history screens look up through their access. */
import type { GroupHistoryAccess } from '#/backup/types';
import { nameOf } from '#/model/people/people';

export const memberName = ({ meId, myName }: GroupHistoryAccess, userId: string) =>
  userId === meId ? myName : nameOf(userId);

/** `chat` is missing when the user has left the group meanwhile. */
export function currentGroup({ context }: GroupHistoryAccess, chatId: string) {
  const { chats, serverNow } = context();
  return { chat: chats.find(({ id }) => id === chatId), serverNow };
}

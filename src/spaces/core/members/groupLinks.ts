/** Which spaces and groups the user may link, so that a group's members join the space. */
import type { ChatId } from '#/base/ids';
import type { ChatRow, SpaceType } from '#/model/records';
import { canManageSpaceMembers, isLiveSpace } from './roles';

/**
 * A type that isn't known yet gets the lower role, viewer.
 */
export const defaultMemberRole = (type: SpaceType | undefined) =>
  type === 'notes' ? 'editor' : 'viewer';

/**
 * Only owners and admins of a live space are offered it, and a space that is already linked is
 * left out.
 */
export const linkableSpaces = (chats: readonly ChatRow[], linked: readonly { id: string }[]) =>
  chats.filter(
    (chat) =>
      isLiveSpace(chat) &&
      canManageSpaceMembers(chat.role) &&
      !linked.some(({ id }) => id === chat.id),
  );

/**
 * The user appears as 'me' among the admins, and a group whose admins aren't known is not offered.
 */
export const linkableGroups = (chats: readonly ChatRow[], links: readonly { groupId: ChatId }[]) =>
  chats.filter(
    ({ id, type, live, removed, frozen, admins }) =>
      type === 'group' &&
      live &&
      !removed &&
      !frozen &&
      admins?.includes('me') &&
      !links.some(({ groupId }) => groupId === id),
  );

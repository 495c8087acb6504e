/** What each role in a space may do. The server enforces it; these rules decide what is offered. */
import type { ChatRow, SpaceRole } from '#/model/records';
import type { ExcludedMember, SpaceMember } from '#/net/records';

type OwnRole = SpaceRole | undefined;

export const isLiveSpace = (chat: ChatRow) =>
  chat.type === 'space' && Boolean(chat.live) && !chat.removed;

/** The same roles may rename the space. */
export const canManageSpaceMembers = (role: OwnRole) => role === 'owner' || role === 'admin';

/** A viewer may still answer forms and add a mix to a draw. */
export const canWriteSpace = (role: OwnRole) => canManageSpaceMembers(role) || role === 'editor';

/** The roles that the user may give, which are also the roles whose holders the user manages. */
export function rolesOffered(myRole: OwnRole): SpaceRole[] {
  if (myRole === 'owner') return ['admin', 'editor', 'viewer'];
  return myRole === 'admin' ? ['editor', 'viewer'] : [];
}

const manages = (myRole: OwnRole, role: SpaceRole | undefined) =>
  role !== undefined && rolesOffered(myRole).includes(role);

export const rolesChangeableTo = (myRole: OwnRole, memberRole: SpaceRole): SpaceRole[] =>
  manages(myRole, memberRole) ? rolesOffered(myRole).filter((role) => role !== memberRole) : [];

export const canRemoveSpaceMember = (myRole: OwnRole, memberRole: SpaceRole) =>
  manages(myRole, memberRole);

export const canTransferSpace = (myRole: OwnRole, memberRole: SpaceRole) =>
  myRole === 'owner' && memberRole !== 'owner';

export const mustTransferBeforeLeaving = (myRole: OwnRole, memberCount: number) =>
  myRole === 'owner' && memberCount > 1;

/** Whether the user may drop a member's own role, so that the linked group's role counts again. */
export function canFollowGroup(
  myRole: OwnRole,
  { role, source, groupRole }: Pick<SpaceMember, 'role' | 'source' | 'groupRole'>,
): boolean {
  const hasOwnRole = source !== 'group' && source !== 'owner';
  return hasOwnRole && manages(myRole, role) && manages(myRole, groupRole);
}

export const canLetBackIn = (myRole: OwnRole, { groupRole }: Pick<ExcludedMember, 'groupRole'>) =>
  manages(myRole, groupRole);

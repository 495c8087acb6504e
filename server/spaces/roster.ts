/**
 * Works out who is in a space: the owner, then people with a personal setting, then the members
 * of linked groups for as long as there is room. Nothing else changes a space's members.
 */

import { addMember, dismissMember, isAdmin, removeChat } from '../chats/membership';
import { changed } from '../core/events';
import type { Role, State } from '../types';
import type { SpaceChat } from './access';
import type { GivenRole, Space } from './types';

const rank: Record<GivenRole, number> = { viewer: 0, editor: 1, admin: 2 };

/** The highest role that the linked groups give each of their people. */
export function groupRoles(state: State, links: Space['links']): Map<string, GivenRole> {
  const roles = new Map<string, GivenRole>();
  for (const [groupId, memberRole] of links) {
    for (const member of state.chats.get(groupId)?.members.values() ?? []) {
      const role = isAdmin(member) ? 'admin' : memberRole;
      if (rank[role] >= rank[roles.get(member.userId) ?? 'viewer']) roles.set(member.userId, role);
    }
  }
  return roles;
}

/** Everybody who qualifies as a member, in order of priority. */
export function eligibleMembers(
  state: State,
  chat: SpaceChat,
  links = chat.space.links,
): Map<string, Role> {
  const { ownerId, personal } = chat.space;
  const claims: [string, Role][] = [[ownerId, 'owner']];
  for (const [userId, { role }] of personal) if (role) claims.push([userId, role]);
  for (const [userId, role] of groupRoles(state, links)) {
    if (userId !== ownerId && !personal.has(userId)) claims.push([userId, role]);
  }
  // A newcomer never takes the place of somebody who is in.
  const isIn = ([userId]: [string, Role]) => Number(userId === ownerId || chat.members.has(userId));
  return new Map(claims.sort((a, b) => isIn(b) - isIn(a)));
}

/** Returns whether anything changed. `leaverId` is a member who is leaving voluntarily. */
function applyRoster(state: State, chat: SpaceChat, leaverId?: string): boolean {
  const claims = [...eligibleMembers(state, chat)];
  const placed = new Map(claims.slice(0, state.limits.spaceMembers));
  const noRoom = claims.length - placed.size;
  let isChanged = noRoom !== chat.space.noRoom;
  chat.space.noRoom = noRoom;
  for (const [userId, role] of placed) {
    const member = chat.members.get(userId);
    const account = state.accounts.get(userId);
    isChanged ||= member?.role !== role;
    if (member) member.role = role;
    else if (account) addMember(state, chat, account, role);
  }
  for (const userId of [...chat.members.keys()].filter((id) => !placed.has(id))) {
    const account = state.accounts.get(userId);
    if (account) dismissMember(state, chat, account, userId === leaverId);
    isChanged = true;
  }
  return isChanged;
}

/** To be called after every change of a space's owner, personal settings or links. */
export function updateRoster(state: State, chat: SpaceChat, leaverId?: string): void {
  applyRoster(state, chat, leaverId);
  changed(state, chat);
}

/** Keeps the space's members in step with a linked group, also when that group is deleted. */
export function followLinkedGroup(state: State, chat: SpaceChat, groupId: string): void {
  const group = state.chats.get(groupId);
  group?.followers.set(chat.id, () => {
    if (!state.chats.has(chat.id)) return void group.followers.delete(chat.id);
    const isUnlinked = !state.chats.has(groupId) && chat.space.links.delete(groupId);
    if (applyRoster(state, chat) || isUnlinked) changed(state, chat);
  });
}

export function setOwner({ space }: SpaceChat, userId: string): void {
  space.personal.delete(userId);
  space.ownerId = userId;
}

/** Somebody of a linked group is excluded, or the group would bring them straight back. */
export function removeFromRoster(state: State, { space }: SpaceChat, userId: string): void {
  if (groupRoles(state, space.links).has(userId))
    space.personal.set(userId, { source: 'excluded' });
  else space.personal.delete(userId);
}

/** For a deleted account. Its operations stay, because the others' state is built on them. */
export function removeDeletedAccount(state: State, chat: SpaceChat, userId: string): void {
  if (chat.space.ownerId === userId) {
    const others = [...chat.members.values()].filter((member) => member.userId !== userId);
    const heir = others.find(isAdmin) ?? others[0];
    if (!heir) {
      removeChat(state, chat);
      return;
    }
    setOwner(chat, heir.userId);
  }
  removeFromRoster(state, chat, userId);
  updateRoster(state, chat, userId);
}

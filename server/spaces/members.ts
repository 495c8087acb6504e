/** The people of a space: listing, adding, changing roles, removing and leaving. */

import { removeChat } from '../chats/membership';
import { iso, personView } from '../chats/views';
import { list, newId, oneOf } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Account, Member, Role } from '../types';
import { type SpaceChat, spaceOf, spaceOfOwner, spaceToManage } from './access';
import { groupRoles, removeFromRoster, setOwner, updateRoster } from './roster';

export const spaceMemberRoutes = [
  route('GET /v1/spaces/:space/members', roster),
  route('POST /v1/spaces/:space/members', add),
  route('PUT /v1/spaces/:space/members/:user', setRole),
  route('DELETE /v1/spaces/:space/members/me', leave),
  route('DELETE /v1/spaces/:space/members/:user', remove),
  route('DELETE /v1/spaces/:space/overrides/:user', dropOverride),
];

/** The owner manages every other role; an admin manages editors and viewers. */
function checkManages(mine: Member, ...roles: (Role | undefined)[]): void {
  // Nobody gets past 'owner', not even the owner, so the owner can't be removed or demoted through
  // these routes. An undefined role passes, which lets `dropOverride` handle people who aren't
  // members now.
  const isAbove = (role?: Role) => role === 'owner' || (role === 'admin' && mine.role !== 'owner');
  if (roles.some(isAbove)) refuse('forbidden');
}

const namedMember = (call: Call, chat: SpaceChat) =>
  chat.members.get(call.ids.user ?? '') ?? refuse('not_found');

function roster(call: Call) {
  const { state, me } = call;
  const { chat } = spaceOf(call);
  const { personal, links, noRoom } = chat.space;
  const fromGroups = groupRoles(state, links);
  function person(userId: string) {
    const account = state.accounts.get(userId) as Account;
    const { name, username } = personView(account);
    // A hidden photo is left out for others, but callers still see their own.
    const avatar =
      account === me || account.privacy.photo !== 'nobody' ? account.avatar : undefined;
    return { userId, name, username, avatar, groupRole: fromGroups.get(userId) };
  }
  // The owner's source is fixed. For the others a personal entry wins, and someone without one is
  // there through a linked group.
  const members = [...chat.members.values()].map(({ userId, role, joinedAt }) => ({
    ...person(userId),
    role,
    source: role === 'owner' ? 'owner' : (personal.get(userId)?.source ?? 'group'),
    joinedAt: iso(joinedAt),
  }));
  // An exclusion is listed only while a linked group would still bring the person in.
  const excluded = [...fromGroups.keys()].filter((id) => personal.get(id)?.source === 'excluded');
  return { members, excluded: excluded.map(person), noRoom };
}

function add(call: Call) {
  const { state, me, body } = call;
  const { chat, member: mine } = spaceToManage(call);
  const role = oneOf(body, 'role', ['admin', 'editor', 'viewer']);
  checkManages(mine, role);
  // Duplicates go first, so that nobody is counted twice against the limit.
  const ids = [...new Set(list(body, 'userIds', state.limits.groupMembers).map(newId))];
  if (ids.length === 0 || ids.some((id) => !state.accounts.has(id))) refuse('invalid_request');
  // People who are already members are skipped and keep their role. With 48 members and a limit of
  // 50, three ids that include one member still fit, as 48 + 2 is 50.
  const newcomers = ids.filter((id) => !chat.members.has(id));
  if (newcomers.some((id) => me.blocked.has(id))) refuse('blocked');
  if (chat.members.size + newcomers.length > state.limits.spaceMembers) refuse('space_full');
  for (const id of newcomers) chat.space.personal.set(id, { source: 'direct', role });
  if (newcomers.length > 0) updateRoster(state, chat);
  return undefined;
}

function setRole(call: Call) {
  const role = oneOf(call.body, 'role', ['owner', 'admin', 'editor', 'viewer']);
  // Handing over the space is reserved for its owner. The other roles can be given by an admin
  // too, within `checkManages`.
  const { chat, member: mine } = role === 'owner' ? spaceOfOwner(call) : spaceToManage(call);
  const { personal } = chat.space;
  const member = namedMember(call, chat);
  // Checks the current role before the new one, so an admin can't demote a fellow admin. It also
  // stops owners from naming themselves.
  checkManages(mine, member.role);
  if (role === 'owner') {
    setOwner(chat, member.userId);
    // The former owner gets a personal entry as admin, and so stays in the space without depending
    // on a group.
    personal.set(mine.userId, { source: 'direct', role: 'admin' });
  } else {
    checkManages(mine, role);
    // Someone added directly stays 'direct'. For anyone else the entry is an override of the
    // group's role, which `dropOverride` can take away again.
    const source = personal.get(member.userId)?.source === 'direct' ? 'direct' : 'override';
    personal.set(member.userId, { source, role });
  }
  updateRoster(call.state, chat);
  return undefined;
}

function leave(call: Call) {
  const { state, me } = call;
  const { chat, member } = spaceOf(call);
  // An owner can leave only as the last member, and the whole space is removed with them. With
  // others present, ownership has to be handed over first.
  if (member.role !== 'owner') {
    removeFromRoster(state, chat, me.id);
    updateRoster(state, chat, me.id);
  } else if (chat.members.size > 1) refuse('owner_must_transfer');
  else removeChat(state, chat);
  return undefined;
}

function remove(call: Call) {
  const { chat, member: mine } = spaceToManage(call);
  const { userId, role } = namedMember(call, chat);
  checkManages(mine, role);
  removeFromRoster(call.state, chat, userId);
  updateRoster(call.state, chat);
  return undefined;
}

/** The role from the linked group applies again, and an excluded person rejoins. */
function dropOverride(call: Call) {
  const { state, ids } = call;
  const { chat, member: mine } = spaceToManage(call);
  const userId = ids.user ?? '';
  // Without a linked group there is no role to fall back on, so a person added only directly is
  // not found here.
  const groupRole = groupRoles(state, chat.space.links).get(userId) ?? refuse('not_found');
  // The current role counts as well: an admin can't strip another admin whose role comes from an
  // override.
  checkManages(mine, groupRole, chat.members.get(userId)?.role);
  // If there was no personal entry, nothing changes and the roster isn't updated.
  if (chat.space.personal.delete(userId)) updateRoster(state, chat);
  return undefined;
}

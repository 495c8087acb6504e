/** Links between spaces and groups. A linked group's people are members of the space. */

import { chatOf, isAdmin } from '../chats/membership';
import { newId, oneOf } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Chat } from '../types';
import { isSpace, type SpaceChat, spaceOf } from './access';
import { eligibleMembers, followLinkedGroup, updateRoster } from './roster';

export const linkRoutes = [
  route('GET /v1/spaces/:space/links', linksOfSpace),
  route('POST /v1/spaces/:space/links', link),
  route('DELETE /v1/spaces/:space/links/:group', unlink),
  route('GET /v1/conversations/:chat/spaces', spacesOfGroup),
];

/** An admin who is one only through a group doesn't count. */
const leadsSpace = ({ space }: SpaceChat, userId: string) =>
  space.ownerId === userId || space.personal.get(userId)?.role === 'admin';

/**
 * Anything but a group counts as not led, including an id that matches no chat. As a type guard it
 * also spares `link` a separate check for undefined.
 */
function leadsGroup(group: Chat | undefined, userId: string): group is Chat {
  const member = group?.kind === 'group' ? group.members.get(userId) : undefined;
  return member !== undefined && isAdmin(member);
}

/**
 * Either side may cut a link, whereas `link` demands that the caller leads both.
 */
const mayUnlink = (chat: SpaceChat, group: Chat | undefined, userId: string) =>
  leadsSpace(chat, userId) || leadsGroup(group, userId);

function linksOfSpace(call: Call) {
  const { chat } = spaceOf(call);
  const links = [...chat.space.links].map(([groupId, memberRole]) => {
    // The link may name a chat that isn't in the state. It is still listed, with an empty title,
    // and can then be unlinked just by those who lead the space.
    const group = call.state.chats.get(groupId);
    return {
      groupId,
      title: group?.title ?? '',
      memberRole,
      canUnlink: mayUnlink(chat, group, call.me.id),
    };
  });
  return { links };
}

function spacesOfGroup(call: Call) {
  const { state, me } = call;
  const { chat: group } = chatOf(call);
  // Follows the link from the group's side: `followers` holds the ids of spaces, and ids that lead
  // to no space are dropped.
  const linked = [...group.followers.keys()].map((id) => state.chats.get(id)).filter(isSpace);
  const spaces = linked.map((chat) => ({
    id: chat.id,
    title: chat.title,
    spaceType: chat.space.type,
    role: chat.members.get(me.id)?.role,
    memberRole: chat.space.links.get(group.id),
    canUnlink: mayUnlink(chat, group, me.id),
  }));
  return { spaces };
}

/** Linking again changes the role of the group's members. */
function link(call: Call) {
  const { state, me, body } = call;
  const { chat } = spaceOf(call);
  const group = state.chats.get(newId(body.groupId));
  const memberRole = oneOf(body, 'memberRole', ['editor', 'viewer']);
  if (!leadsSpace(chat, me.id) || !leadsGroup(group, me.id)) return refuse('forbidden');
  if (group.frozen || chat.frozen) refuse('group_frozen');
  // Works on a copy, so a refusal for lack of room leaves the space as it was. Setting a group
  // that is already linked keeps the size: with two links it stays 2, `isNew` is false and the
  // limit isn't checked again.
  const links = new Map(chat.space.links).set(group.id, memberRole);
  const isNew = links.size > chat.space.links.size;
  if (isNew && eligibleMembers(state, chat, links).size > state.limits.spaceMembers)
    refuse('space_full');
  // `updateRoster` receives no links of its own, so the new map must be in place before it runs.
  chat.space.links = links;
  followLinkedGroup(state, chat, group.id);
  updateRoster(state, chat);
  return undefined;
}

/** A group's admin may unlink without being in the space. */
function unlink({ state, me, ids }: Call) {
  const chat = state.chats.get(ids.space ?? '');
  const group = state.chats.get(ids.group ?? '');
  // Doesn't use `spaceOf`, which would turn away a group admin who isn't a member of the space.
  if (!isSpace(chat) || !group || !chat.space.links.has(group.id)) return refuse('not_found');
  if (!mayUnlink(chat, group, me.id)) refuse('forbidden');
  // A link is recorded on both sides, in `links` and in `followers`. Both entries must go, or the
  // group would still list the space.
  chat.space.links.delete(group.id);
  group.followers.delete(chat.id);
  updateRoster(state, chat);
  return undefined;
}

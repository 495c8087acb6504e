/** People and roles in groups and channels, and their name and description. */

import { checkKeys } from '../account/keys';
import { changed } from '../core/events';
import { codePoints, collapseSpaces, list, newId, oneOf, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { named, notice } from '../messages/posting';
import type { Account, Chat, Member, State } from '../types';
import {
  addMember,
  chatOf,
  chatToChange,
  isAdmin,
  refuseInSpace,
  removeMember,
} from './membership';

/**
 * Handles the requests that add, remove or promote members and that rename or describe a chat.
 * Apart from leaving, they all pass through sharedChatToChange, which finds the chat and checks
 * the caller's role before the body is acted on. The member routes also shut out spaces, then
 * leave the work on the member map to addMember and removeMember. A change ends in a notice or a
 * plain changed call, so that the others learn of it.
 */
export const memberRoutes = [
  route('POST /v1/conversations/:chat/members', add),
  route('DELETE /v1/conversations/:chat/members/me', (call) => {
    // Uses chatOf instead of chatToChange, so ordinary members can leave, and so can members of a
    // frozen chat.
    const { chat } = chatOf(call);
    if (chat.kind === 'direct') refuse('forbidden');
    refuseInSpace(chat);
    // The same account as both member and actor is what makes removeMember treat this as leaving,
    // with no bar on coming back.
    removeMember(call.state, chat, call.me, call.me);
    return undefined;
  }),
  route('DELETE /v1/conversations/:chat/members/:user', remove),
  route('PUT /v1/conversations/:chat/members/:user', setRole),
  route('PUT /v1/conversations/:chat/title', (call) => {
    const { chat } = sharedChatToChange(call);
    const title = collapseSpaces(text(call.body, 'title'));
    // The length is counted after spaces are collapsed, and in code points, so an emoji outside
    // the basic plane counts as one and not as two UTF-16 units.
    if (!title || codePoints(title) > call.state.limits.titleCodePoints) refuse('invalid_request');
    if (title === chat.title) return undefined;
    chat.title = title;
    notice(call.state, chat, call.me.id, `title:${title}`);
    return undefined;
  }),
  route('PUT /v1/conversations/:chat/about', (call) => {
    const { chat } = sharedChatToChange(call);
    const about = text(call.body, 'about').trim();
    // Unlike a title, the description may be empty, which clears it.
    if (codePoints(about) > call.state.limits.aboutCodePoints) refuse('invalid_request');
    if (about === chat.about) return undefined;
    chat.about = about;
    notice(call.state, chat, call.me.id, 'about');
    return undefined;
  }),
];

/** A group or channel, for its owner and admins. */
export function sharedChatToChange(call: Call) {
  // chatToChange lets both people of a direct chat through, so that kind has to be refused here. A
  // space still passes if the caller is its owner or an admin.
  const found = chatToChange(call);
  return found.chat.kind === 'direct' ? refuse('forbidden') : found;
}

/** Checks the member limit, and in an encrypted group that the new members have keys. */
export function checkMayAddMembers(state: State, chat: Chat, newcomers: Account[]): void {
  // Reaching the limit exactly is allowed: with a limit of 100, 98 members and 2 newcomers pass,
  // while 3 are refused. Callers must leave out people who are already members, or they would be
  // counted twice.
  if (chat.members.size + newcomers.length > state.limits.groupMembers) refuse('group_too_large');
  if (chat.e2ee) checkKeys(state, chat, newcomers);
}

function add(call: Call) {
  const { state, me, body } = call;
  const { chat } = sharedChatToChange(call);
  refuseInSpace(chat);
  // The set drops repeated ids, which would otherwise count twice against the member limit.
  const ids = new Set(list(body, 'userIds', state.limits.groupMembers).map(newId));
  // Unknown ids are skipped without an error as long as at least one id is known.
  const newcomers = [...ids].flatMap((id) => state.accounts.get(id) ?? []);
  if (newcomers.length === 0) refuse('not_found', { message: 'nobody with this id' });
  const missing = newcomers.filter((person) => !chat.members.has(person.id));
  if (missing.length === 0) return undefined;
  // Checked for the whole group before the loop, so a refusal leaves nobody added.
  checkMayAddMembers(state, chat, missing);
  for (const person of missing) {
    // Adding somebody by hand lifts the bar that removeMember set when they were removed.
    chat.barred.delete(person.id);
    addMember(state, chat, person, 'member');
  }
  // A channel gets no system message about new members, so the change has to be announced
  // directly.
  if (chat.kind === 'channel') changed(state, chat);
  else
    notice(
      state,
      chat,
      me.id,
      `added:${named(
        state,
        missing.map((person) => person.id),
      )}`,
    );
  return undefined;
}

/**
 * Finds the caller too if the path holds their own id, which setRole relies on. An account that
 * isn't in the chat gives the same not_found as an unknown one.
 */
function otherMember(call: Call, chat: Chat): { account: Account; member: Member } {
  refuseInSpace(chat);
  const account = call.state.accounts.get(call.ids.user ?? '');
  const member = chat.members.get(call.ids.user ?? '');
  return account && member ? { account, member } : refuse('not_found');
}

function remove(call: Call) {
  const { chat, member: mine } = sharedChatToChange(call);
  const { account, member } = otherMember(call, chat);
  // An admin can remove ordinary members, but the owner and the admins can be removed only by the
  // owner.
  if (isAdmin(member) && mine.role !== 'owner') refuse('forbidden');
  removeMember(call.state, chat, account, call.me);
  return undefined;
}

/** After a transfer of ownership, the previous owner becomes an admin. */
function setRole(call: Call) {
  const { chat, member: mine } = sharedChatToChange(call);
  const role = oneOf(call.body, 'role', ['owner', 'admin', 'member']);
  const { member } = otherMember(call, chat);
  if (mine.role !== 'owner') refuse('forbidden');
  // Both records come from the same map, so identity is enough to recognize the caller. An owner
  // can't simply step down: they must make somebody else the owner.
  if (member === mine) return role === 'owner' ? undefined : refuse('forbidden');
  // The caller is known to be the owner and a different person here, so demoting them first keeps
  // a single owner.
  if (role === 'owner') mine.role = 'admin';
  member.role = role;
  changed(call.state, chat);
  return undefined;
}

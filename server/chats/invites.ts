/** Links that let somebody into a group or channel, or open a chat with the link's creator. */

import { changed } from '../core/events';
import { secret, serverId } from '../core/ids';
import { text, wholeNumber } from '../core/input';
import { Refusal, refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { named, notice } from '../messages/posting';
import type { Account, Chat, Invite } from '../types';
import { directChat } from './conversations';
import { checkMayAddMembers } from './members';
import { addMember, chatOf, isAdmin, refuseInSpace } from './membership';
import { iso } from './views';

const hourMs = 3_600_000;

export const inviteRoutes = [
  route('GET /v1/me/invites', (call) => listInvites(call, undefined)),
  route('POST /v1/me/invites', (call) => create(call, undefined)),
  route('GET /v1/conversations/:chat/invites', (call) => listInvites(call, chatToOpen(call))),
  route('POST /v1/conversations/:chat/invites', (call) => create(call, chatToOpen(call))),
  route('DELETE /v1/invites/:invite', (call) => {
    const { state, me, ids } = call;
    const invite = state.invites.get(ids.invite ?? '');
    const mine = state.chats.get(invite?.chatId ?? '')?.members.get(me.id);
    // A link's creator may withdraw it even after losing the admin role, and an admin may withdraw
    // any link to the chat. Everybody else gets the same answer as for an unknown id.
    if (!invite || (invite.userId !== me.id && !(mine && isAdmin(mine))))
      return refuse('not_found');
    state.invites.delete(invite.id);
    return undefined;
  }),
  route('POST /v1/invites/preview', preview),
  route('POST /v1/invites/accept', accept),
];

function chatToOpen(call: Call): Chat {
  const { chat, member } = chatOf(call);
  refuseInSpace(chat);
  return chat.kind === 'direct' || !isAdmin(member) ? refuse('forbidden') : chat;
}

/**
 * A link has expired at the very moment of `expiresAt`, and a `maxUses` of 0 sets no limit.
 */
const isGood = ({ state }: Call, invite: Invite) =>
  invite.expiresAt > state.clock.now() && (invite.maxUses === 0 || invite.uses < invite.maxUses);

function invitesTo(call: Call, chat: Chat | undefined): Invite[] {
  // With a chat, this finds the links of all its admins. Without one, both chat ids are undefined,
  // which matches personal links, so the creator must be checked as well.
  return [...call.state.invites.values()].filter(
    (one) => one.chatId === chat?.id && (chat || one.userId === call.me.id) && isGood(call, one),
  );
}

const listInvites = (call: Call, chat: Chat | undefined) => ({
  invites: invitesTo(call, chat).map((invite) => inviteView(call, invite)),
});

function inviteView({ state }: Call, { id, expiresAt, uses, maxUses, userId }: Invite) {
  const creatorName = state.accounts.get(userId)?.name;
  // A limit of 0 becomes undefined, so the field is missing from the JSON instead of reading as no
  // uses left.
  return { id, expiresAt: iso(expiresAt), uses, maxUses: maxUses || undefined, creatorName };
}

function create(call: Call, chat: Chat | undefined) {
  const { state, me, body } = call;
  const hours = wholeNumber(body, 'expiresInHours');
  const maxUses = wholeNumber(body, 'maxUses');
  // One, seven or thirty days: 168 hours come to 604,800,000 ms.
  if (![24, 168, 720].includes(hours) || ![0, 1, 10].includes(maxUses)) refuse('invalid_request');
  // Only links that still work count, so expired and used-up ones make room. A chat's limit is
  // shared by its admins.
  if (invitesTo(call, chat).length >= state.limits.invites) refuse('too_many_invites');
  const invite: Invite = {
    id: serverId('i'),
    token: secret(),
    userId: me.id,
    chatId: chat?.id,
    expiresAt: state.clock.now() + hours * hourMs,
    maxUses,
    uses: 0,
  };
  state.invites.set(invite.id, invite);
  // `inviteView` leaves the token out, so listing the links later doesn't show it again.
  return { token: invite.token, invite: inviteView(call, invite) };
}

interface Invitation {
  invite: Invite;
  inviter: Account;
  /** Absent: the direct chat with the inviter doesn't exist yet. */
  chat?: Chat;
  /**
   * When true, `chat` is present.
   */
  joined: boolean;
}

/** An existing member gets the chat back, even with a link that has since been used up. */
function invitationOf(call: Call): Invitation {
  const { state, me, body } = call;
  const token = text(body, 'token', 200);
  const invite = [...state.invites.values()].find((one) => one.token === token);
  const inviter = state.accounts.get(invite?.userId ?? '');
  // A link stops working once its creator's account no longer exists.
  if (!invite || !inviter) return refuse('invite_invalid');
  const chat = invite.chatId
    ? state.chats.get(invite.chatId)
    : [...state.chats.values()].find(
        (one) => one.kind === 'direct' && one.members.has(me.id) && one.members.has(inviter.id),
      );
  // Only a personal link is refused to its creator. With their own group link they are normally a
  // member and simply get the chat back.
  if (!invite.chatId && inviter === me) refuse('invite_own');
  const joined = chat?.members.has(me.id) ?? false;
  if (joined) return { invite, inviter, chat, joined };
  const isBarred = chat?.kind === 'channel' && chat.barred.has(me.id);
  // A missing chat is normal for a personal link, but means a shared link's chat is gone. Somebody
  // barred from a channel gets the same code as for an expired link.
  if (!isGood(call, invite) || (invite.chatId && !chat) || isBarred) refuse('invite_invalid');
  if (me.blocked.has(inviter.id)) refuse('blocked');
  return { invite, inviter, chat, joined };
}

function preview(call: Call) {
  const { invite, inviter, chat, joined } = invitationOf(call);
  const isShared = invite.chatId !== undefined;
  // Runs the same checks as accepting but changes nothing. `kind` is `group` for a channel too, so
  // clients must look at `channel` to tell them apart.
  return {
    kind: isShared ? 'group' : 'direct',
    title: isShared ? chat?.title : (inviter.name ?? ''),
    inviterName: inviter.name ?? '',
    members: isShared ? chat?.members.size : 2,
    channel: chat?.kind === 'channel',
    joined,
    conversationId: joined ? chat?.id : undefined,
  };
}

function accept(call: Call) {
  const { state, me } = call;
  const { invite, inviter, chat, joined } = invitationOf(call);
  if (chat && joined) return { conversationId: chat.id };
  // A chat found at this point is always a shared one, because a direct chat is only found when
  // the caller is already in it.
  const opened = chat ?? directChat(state, me, [inviter]);
  if (chat) join(call, chat, inviter);
  // Counted only after joining or opening has succeeded, so a refusal doesn't use up the link.
  invite.uses += 1;
  return { conversationId: opened.id };
}

function join({ state, me }: Call, chat: Chat, inviter: Account): void {
  try {
    checkMayAddMembers(state, chat, [me]);
  } catch (error) {
    // The refusal is worded for somebody adding others, but here the newcomer sees it, so it gets
    // a code of its own. Other errors pass unchanged.
    const needsKeys = error instanceof Refusal && error.code === 'members_without_keys';
    throw needsKeys ? new Refusal('invite_needs_keys') : error;
  }
  addMember(state, chat, me, 'member');
  // A channel posts no notice, which would tell its readers who subscribed. In a group the notice
  // is posted in the name of the link's creator.
  if (chat.kind === 'channel') changed(state, chat);
  else notice(state, chat, inviter.id, `added:${named(state, [me.id])}`);
}

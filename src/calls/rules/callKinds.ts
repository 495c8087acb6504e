/** What kind of call a request or a record is, what to do about it, and which chat it belongs to. */
import type { ChatId, UserId } from '#/base/ids';
import type { CallLayout, CallRequest } from '#/calls/types';
import type { ChatRow } from '#/model/records';
import type { CallRecord } from '#/net/records';

/**
 * An explicit `video` wins. Without it everything but `voice` counts as video, even the mode
 * `group`.
 */
export const isVideoCall = ({ mode, video }: Pick<CallRequest, 'mode' | 'video'>): boolean =>
  video ?? mode !== 'voice';

/** A one-to-one call to which somebody was added. */
export const grownCall = (requested: CallLayout, record?: CallRecord): boolean =>
  record?.group === true && requested !== 'group';

export const layoutMode = (requested: CallLayout, record?: CallRecord): CallLayout =>
  grownCall(requested, record) ? 'group' : requested;

/**
 * Undefined without a record, without a participant list, or if the user isn't on it.
 */
export const ownState = (record: CallRecord | undefined, meId: UserId | undefined) =>
  record?.participants?.find(({ id }) => id === meId)?.state;

/**
 * The order matters: a ringing call rings for the callee, and after that only accepted calls
 * count. A group call that others have accepted still rings for a callee who is only invited.
 */
export function incomingCallAction(record: CallRecord, meId: UserId, canRejoin: boolean) {
  if (record.role === 'callee' && record.status === 'ringing') return 'ring';
  if (record.status !== 'accepted') return undefined;
  const own = ownState(record, meId);
  if (record.group && record.role === 'callee' && own === 'invited') return 'ring';
  // A record without participants can't tell the user's state, so `canRejoin` alone decides.
  return canRejoin && (!record.participants?.length || own === 'accepted') ? 'resume' : undefined;
}

export interface CallKey {
  conversationId?: ChatId;
  group: boolean;
  peerIds: readonly UserId[];
}

export function findCallChat(chats: readonly ChatRow[], key: CallKey): ChatRow | undefined {
  const { conversationId, group, peerIds } = key;
  // A given id is decisive: if no live chat has it, the members aren't tried.
  if (conversationId) return chats.find(({ id, live }) => live && id === conversationId);
  const live = chats.filter((chat) => chat.live);
  if (!group) {
    return live.find(({ type, memberIds }) => type === 'private' && memberIds[0] === peerIds[0]);
  }
  // The same number of members and every peer among them means the same people, in any order.
  const matches = live.filter(
    ({ type, memberIds }) =>
      type === 'group' &&
      memberIds.length === peerIds.length &&
      peerIds.every((id) => memberIds.includes(id)),
  );
  // Two groups with the same members can't be told apart, so neither is taken.
  return matches.length === 1 ? matches[0] : undefined;
}

export function chatOfCall(chats: readonly ChatRow[], { chatId, conversationId }: CallRequest) {
  const named = chats.find(({ id }) => id === chatId);
  if (named?.live) return named;
  // A named chat that isn't live is the last resort, after a live one with the conversation's id.
  return chats.find(({ id, live }) => live && id === conversationId) ?? named;
}

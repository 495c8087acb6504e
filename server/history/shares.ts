/** Encrypted history that a group member leaves for somebody who joined later. It waits one day. */
import { withKeys } from '../account/keys';
import { isProtected } from '../chats/inForce';
import { chatOf } from '../chats/membership';
import { serverId } from '../core/ids';
import { list, record, text, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { named, notice } from '../messages/posting';
import { DAY_MS, type Share, unexpired } from './types';

const NEWCOMER_MS = 14 * DAY_MS;
/**
 * Checked against the count that the sharer states, since the server can't look into the sealed
 * payload.
 */
const MAX_MESSAGES = 100;

export const shareRoutes = [
  route('GET /v1/conversations/:chat/history-candidates', (call) => ({
    members: candidatesOf(call),
  })),
  route('POST /v1/conversations/:chat/history-shares', share),
  route('GET /v1/history-shares', (call) => ({ shares: waitingShares(call).map(listedView) })),
  route('GET /v1/history-shares/:share', (call) => {
    const found = shareOf(call);
    return {
      ...listedView(found),
      fromDevice: found.from.deviceId,
      key: keyFor(call, found),
      payload: found.content?.payload,
      createdAt: new Date(found.createdAt).toISOString(),
    };
  }),
  route('DELETE /v1/history-shares/:share', (call) => {
    // Drops only the content. The record stays until it expires and so still counts towards the
    // sharer's daily limit, while the missing key hides it from the recipient.
    shareOf(call).content = undefined;
    return undefined;
  }),
];

const allShares = ({ state }: Call) => unexpired(state.history.shares, state.clock.now());

/**
 * Undefined when the content has been dropped or the calling device has no sealed key of its own.
 */
const keyFor = ({ device }: Call, { content }: Share) =>
  content?.keysByDevice.get(device?.id ?? '');

/** A device that was added after the share couldn't open it, so it isn't offered there. */
const waitingShares = (call: Call) =>
  allShares(call).filter(
    (one) =>
      one.toUserId === call.me.id &&
      keyFor(call, one) !== undefined &&
      call.state.chats.get(one.chatId)?.members.has(call.me.id),
  );

/**
 * Searches only what waits for this device, so an expired share, somebody else's and an unknown id
 * all end in the same `not_found`.
 */
const shareOf = (call: Call) =>
  waitingShares(call).find(({ id }) => id === call.ids.share) ?? refuse('not_found');

const listedView = ({ id, chatId, from, count }: Share) => ({
  id,
  conversationId: chatId,
  fromUser: from.userId,
  count,
});

/**
 * Members to whom the caller can give history: they joined within 14 days and their history starts
 * later than the caller's. If the caller starts at 10, a newcomer at 25 qualifies and one at 10
 * doesn't.
 */
function candidatesOf(call: Call) {
  const { state } = call;
  const { chat, member } = chatOf(call);
  if (chat.kind !== 'group' || !chat.historyShare || isProtected(chat)) return [];
  const newSince = state.clock.now() - NEWCOMER_MS;
  return [...chat.members.values()]
    .filter(({ fromSeq, joinedAt }) => fromSeq > member.fromSeq && joinedAt > newSince)
    .map(({ userId, joinedAt }) => ({
      userId,
      joinedAt: new Date(joinedAt).toISOString(),
      devices: withKeys(state.accounts.get(userId)!).map(({ id }) => id),
    }));
}

/**
 * Makes all checks before the first change, so a refused request leaves earlier shares intact.
 */
function share(call: Call): undefined {
  const { state, me, body, device } = call;
  const { chat } = chatOf(call);
  const to = text(body, 'to');
  const count = wholeNumber(body, 'count');
  // Lifts the default length limit of `text`, because the decoded size is checked below instead.
  const payload = text(body, 'payload', Infinity);
  const keys = list(body, 'keys', 100).map((key) => record(key, 'keys'));
  // Applies the same test as the list of candidates, so a recipient who has meanwhile left or is
  // no longer new is refused.
  if (!candidatesOf(call).some(({ userId }) => userId === to)) refuse('forbidden');
  if (!device || count < 1 || count > MAX_MESSAGES || keys.length === 0) refuse('invalid_request');
  // Measures the bytes that the base64 stands for, not its characters: `AAAA` counts as 3.
  if (Buffer.byteLength(payload, 'base64') > state.limits.historyShareBytes) refuse('too_large');
  // Shares live for exactly one day, so the unexpired ones are those of the last 24 hours, emptied
  // ones included.
  const today = allShares(call).filter(({ from }) => from.userId === me.id);
  if (today.length >= state.limits.historySharesPerDay) refuse('rate_limited');
  // Reading the keys can still refuse the request, so it comes before the loop that empties older
  // shares. If a device is listed twice, its last key counts.
  const keysByDevice = new Map(keys.map((key) => [text(key, 'deviceId'), text(key, 'body')]));

  // A new share replaces the earlier ones for the same person in the same chat, so at most one of
  // the caller's is on offer there.
  for (const one of today)
    if (one.chatId === chat.id && one.toUserId === to) one.content = undefined;
  const id = serverId('h');
  const createdAt = state.clock.now();
  state.history.shares.set(id, {
    id,
    chatId: chat.id,
    from: { userId: me.id, deviceId: device.id },
    toUserId: to,
    count,
    content: { payload, keysByDevice },
    createdAt,
    expiresAt: createdAt + DAY_MS,
  });
  notice(state, chat, me.id, `history_shared:${count}:${named(state, [to])}`);
}

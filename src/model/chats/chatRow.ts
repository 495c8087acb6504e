/**
 * Converts a server conversation to the row that screens use. Fields that the sync engine added are
 * carried over from the previous row; all others are rebuilt.
 */
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import { dayLabel, hhmm, todayLabel } from '#/model/messages/dayLabels';
import { flag, toMessage } from '#/model/messages/messageRow';
import { seenByAll } from '#/model/messages/readStatus';
import { hueOf } from '#/model/people/hue';
import { personName, registerPeople } from '#/model/people/people';
import type {
  ChatRow,
  Conversation,
  ConversationMember,
  MemberRead,
  MessageRow,
  PhotoRef,
} from '#/model/records';

/**
 * What the helpers below share, so that the members are split up once per conversion.
 */
interface Parts {
  chat: Conversation;
  meId: UserId;
  me?: ConversationMember;
  others: ConversationMember[];
  /** The other person of a direct chat. */
  peer?: ConversationMember;
}

/**
 * `toChat` treats a kind that is missing here as 'group'.
 */
const TYPES = { direct: 'private', channel: 'channel', space: 'space', group: 'group' } as const;

/**
 * The previous row is spread first, so that the rebuilt fields win. A rebuilt field that is
 * undefined still overwrites the old value, which is how a setting removed on the server leaves
 * the row. Fields that no helper returns, such as `typing` and `hasOlder`, survive. `previous`
 * itself is not changed.
 */
export function toChat(chat: Conversation, meId: UserId, previous?: ChatRow): ChatRow {
  // A side effect of the conversion: this fills the registry from which `profileOf` takes names
  // and usernames.
  registerPeople(chat.members, meId);
  const others = chat.members.filter((member) => member.userId !== meId);
  const me = chat.members.find((member) => member.userId === meId);
  const parts = { chat, meId, me, others, peer: chat.kind === 'direct' ? others[0] : undefined };
  return {
    ...previous,
    id: chat.id,
    type: TYPES[chat.kind] ?? 'group',
    rev: chat.rev,
    ...lookOf(parts),
    ...marksOf(parts),
    ...settingsOf(chat),
    ...(chat.kind === 'direct' ? presenceOf(parts) : membersOf(parts)),
    memberIds: others.map((member) => member.userId),
    messages: messagesOf(parts, previous),
    live: true,
    loadedSeq: previous?.loadedSeq ?? 0,
  };
}

/**
 * A direct chat looks like its peer, any other chat like itself. If the peer is missing, the hue
 * comes from the chat id and there is no photo. An empty bio becomes undefined.
 */
function lookOf({ chat, peer }: Parts) {
  const isDirect = chat.kind === 'direct';
  return {
    name: isDirect ? personName(peer?.name) : chat.title,
    hue: hueOf(peer?.userId ?? chat.id),
    bio: (isDirect ? peer?.bio : chat.about) || undefined,
    photo: isDirect
      ? peer && photoOf(peer.userId, peer.avatar)
      : photoOf(chat.id, chat.avatar, true),
  };
}

/**
 * With `chat` set, `user` holds a chat id instead of a person's. `profileOf` checks the mark so as
 * not to show a chat's photo as somebody's portrait.
 */
const photoOf = (user: string, id: string | undefined, chat?: true): PhotoRef | undefined =>
  id ? { user, id, ...(chat && { chat }) } : undefined;

/**
 * A chat is empty when nothing was counted and there is no last message. Zero in `clearedSeq` and
 * `scheduled` becomes undefined, whereas `unread` keeps its 0.
 */
function marksOf({ chat, me, others }: Parts) {
  const { last } = chat;
  const lastAt = last && new Date(last.createdAt);
  return {
    unread: chat.unread,
    empty: flag(chat.lastSeq === 0 && !last),
    readSeq: me?.lastReadSeq,
    clearedSeq: chat.clearedSeq || undefined,
    reads: chat.kind === 'group' ? others.map(readOf) : undefined,
    activity: (lastAt ?? new Date(chat.createdAt)).getTime(),
    listTime: lastAt ? listTime(lastAt) : '',
    pinnedMessageId: chat.pinnedId || undefined,
    e2ee: flag(chat.e2ee),
    muted: flag(chat.muted),
    pinned: flag(chat.pinned),
    archived: flag(chat.archived),
    hidden: flag(chat.hidden),
    frozen: flag(chat.frozen),
    scheduled: chat.scheduled || undefined,
    scheduleFailed: flag(chat.scheduleFailed),
  };
}

const readOf = ({ userId: id, lastReadSeq: seq, unseen }: ConversationMember): MemberRead =>
  unseen?.length ? { id, seq, unseen } : { id, seq };

/**
 * Depends on the clock at the time of conversion: a message from today gives a time such as 09:05,
 * any other its day label.
 */
function listTime(date: Date): string {
  const day = dayLabel(date);
  return day === todayLabel() ? hhmm(date) : day;
}

/**
 * In `retention` and `storageOverride`, null means that the chat has no choice of its own. A
 * retention of 0 is a real choice, so `??` must not be replaced by `||`.
 */
const settingsOf = ({ settings, protect, historyShare, othersOnDevice }: Conversation) => ({
  retention: settings?.retention ?? null,
  effRetention: settings?.effective.retention ?? 0,
  ownRetention: settings?.ownRetention ?? 0,
  protect,
  historyShare: flag(historyShare),
  deviceOnly: settings?.effective.storage === 'device',
  othersOnDevice: flag(othersOnDevice),
  storageOverride: settings?.storage ?? null,
});

/**
 * Only direct chats have these fields, and only other chats those of `membersOf`. A chat never
 * changes its kind, so neither needs clearing.
 */
const presenceOf = ({ peer }: Parts) => ({
  username: peer?.username ? `@${peer.username}` : undefined,
  blocked: flag(peer?.blocked),
  online: flag(peer?.online),
  lastSeenAt: peer?.lastSeen && !peer.online ? new Date(peer.lastSeen).getTime() : undefined,
});

function membersOf({ chat, meId, me }: Parts) {
  const isSpace = chat.kind === 'space';
  const runsChannel = chat.kind === 'channel' && me?.role !== 'member';
  // Undefined hides the count, while 0 is shown as a number.
  const subscribers = runsChannel ? (chat.subscribers ?? 0) : undefined;
  // Other code, such as `roleIn` and `isChannelReader`, looks for 'me' and not for the user's id.
  const idOf = ({ userId }: ConversationMember) => (userId === meId ? 'me' : userId);
  // Spaces have further roles such as 'editor', so their admins are named one by one. Elsewhere
  // everyone above 'member' is an admin.
  const isAdmin = ({ role }: ConversationMember) =>
    isSpace ? role === 'owner' || role === 'admin' : role !== 'member';
  const owner = chat.members.find((member) => member.role === 'owner');
  // Stays undefined when the sender is not among the members.
  const author = chat.members.find(({ userId }) => userId === chat.last?.senderId);
  return {
    spaceType: isSpace ? chat.spaceType : undefined,
    role: isSpace ? chat.role : undefined,
    lastSeq: isSpace ? chat.lastSeq : undefined,
    subscribers,
    selfName: me?.name || undefined,
    lastAuthor: chat.kind === 'group' ? author?.name : undefined,
    members: membersLabel(chat, subscribers),
    admins: chat.members.filter(isAdmin).map(idOf),
    owner: owner && idOf(owner),
  };
}

function membersLabel(chat: Conversation, subscribers: number | undefined): string {
  if (chat.kind !== 'channel') return t('shared.members', { n: chat.members.length });
  return subscribers === undefined
    ? t('shared.channel.label')
    : t('shared.channel.subscribers', { n: subscribers });
}

/** The known messages with updated read status. A new chat starts with its last message. */
function messagesOf({ chat, meId, others }: Parts, previous?: ChatRow): MessageRow[] {
  const { last } = chat;
  if (chat.kind === 'space') return [];
  // This also applies to a previous row whose list is empty.
  if (!previous?.messages.length) {
    const isShown = last && !last.goneHere && !last.awaitsOpening;
    return isShown ? [toMessage(last, meId, chat)] : [];
  }
  const isSeen = seenByAll(others);
  // A last message that is gone here is dropped from the known rows. A newer one is not added at
  // this point.
  const kept = previous.messages.filter((row) => !(last?.goneHere && row.id === last.id));
  const rows = kept.map((row) => withReadStatus(row, isSeen));
  // Returning the old array when nothing changed lets callers compare by identity. This works
  // because `withReadStatus` hands back the same row object unless its status differs.
  const isSame =
    rows.length === previous.messages.length &&
    rows.every((row, index) => row === previous.messages[index]);
  return isSame ? previous.messages : rows;
}

/** Updates whether the others have read an own message. */
export function withReadStatus(row: MessageRow, isSeen: (seq: number) => boolean): MessageRow {
  // Messages that are still being sent or have failed keep their status.
  const isSettled = row.status === 'sent' || row.status === 'read';
  if (row.from !== 'me' || !row.seq || !isSettled || row.unopened) return row;
  // This works both ways: a message goes back from 'read' to 'sent' if `isSeen` no longer holds
  // for it.
  const status = isSeen(row.seq) ? 'read' : 'sent';
  return status === row.status ? row : { ...row, status };
}

/** Checks conversations and their members, from the server and from the saved chat list. */
import { isRecord } from '#/base/json';
import type { Conversation, ConversationMember, ConversationSettings } from '#/model/records';
import {
  type Check,
  checkList,
  checkMembers,
  checksOf,
  count,
  identified,
  isCount,
  listOf,
  neededTime,
  record,
  recordOf,
  text,
  time,
} from './members';
import { checkedMessage } from './messages';

const range = (value: unknown) =>
  Array.isArray(value) && isCount(value[0]) && isCount(value[1]) ? value : undefined;

const MEMBER = checksOf<ConversationMember>({
  name: text(''),
  username: text(),
  bio: text(),
  avatar: text(),
  role: text('member'),
  lastReadSeq: count(0),
  unseen: listOf(range),
  lastSeen: time(),
});

const EFFECTIVE = checksOf<ConversationSettings['effective']>({
  retention: count(0),
  storage: text('server'),
});

const orNull =
  (check: Check): Check =>
  (value) =>
    check(value) ?? null;

const SETTINGS = checksOf<ConversationSettings>({
  retention: orNull(count()),
  storage: orNull(text()),
  ownRetention: count(),
  effective: (value) => checkMembers(isRecord(value) ? value : {}, EFFECTIVE),
});

const lastSeqOf = ({ last, lastSeq }: Record<string, unknown>): number => {
  const seq = isCount(lastSeq) ? lastSeq : isRecord(last) && last.seq;
  return isCount(seq) ? seq : 0;
};

const CONVERSATION = checksOf<Conversation>({
  kind: text('group'),
  title: text(''),
  about: text(),
  avatar: text(),
  createdAt: neededTime,
  last: (value, { id }) => checkedMessage(value, id as string),
  lastSeq: (_, chat) => lastSeqOf(chat),
  unread: count(0),
  pinnedId: text(),
  scheduled: count(),
  // The history is read again when this grows, as the last sequence number does.
  rev: (value, chat) => (isCount(value) ? value : lastSeqOf(chat)),
  protect: record,
  subscribers: count(),
  spaceType: text(),
  role: text(),
  settings: recordOf(SETTINGS),
  members: listOf(identified<ConversationMember>('userId', MEMBER), []),
  clearedSeq: count(),
});

/** Undefined without an id. */
export const checkedConversation = identified<Conversation>('id', CONVERSATION);

/** The same array if every conversation is sound. Those without an id are left out. */
export const checkedConversations = (values: readonly unknown[]): Conversation[] =>
  checkList(values, checkedConversation);

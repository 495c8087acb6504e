/** Checks messages that come from the server or from the store. */
import type { ChatId } from '#/base/ids';
import { isRecord } from '#/base/json';
import type { KeptMessage, MessageMedia } from '#/model/records';
import {
  type Check,
  checkList,
  checkMembers,
  checksOf,
  count,
  identified,
  isCount,
  isId,
  listOf,
  neededTime,
  record,
  text,
} from './members';

const MEDIA = checksOf<MessageMedia>({
  mime: text('application/octet-stream'),
  name: text(''),
  size: count(0),
});

const ids = listOf(text());

const reactions: Check = (value) => {
  if (!isRecord(value)) return undefined;
  const isSound = Object.values(value).every((users) => users && ids(users) === users);
  if (isSound) return value;
  const checked = Object.entries(value).map(([emoji, users]) => [emoji, ids(users) ?? []]);
  return Object.fromEntries(checked);
};

const MESSAGE = checksOf<KeptMessage>({
  senderId: text(''),
  kind: text('text'),
  body: text(''),
  createdAt: neededTime,
  media: identified<MessageMedia>('id', MEDIA),
  replyTo: text(),
  reactions,
  fromDevice: text(),
  sealed: text(),
  sealedErr: text(),
  unopened: ids,
  reaction: record,
});

/** Undefined without an id or a place in the chat: such a message can't be kept or shown. */
export function checkedMessage(value: unknown, chatId: ChatId): KeptMessage | undefined {
  if (!isRecord(value) || !isId(value.id) || !isCount(value.seq)) return undefined;
  const message = checkMembers<KeptMessage>(value, MESSAGE);
  return isId(message.conversationId) ? message : { ...message, conversationId: chatId };
}

/** The same array if every message is sound. */
export const checkedMessages = (values: readonly unknown[], chatId: ChatId): KeptMessage[] =>
  checkList(values, (value) => checkedMessage(value, chatId));

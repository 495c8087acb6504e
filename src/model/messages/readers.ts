/** Who of a group has read one of the user's own messages. */
import type { UserId } from '#/base/ids';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, MessageRow } from '#/model/records';
import { hasSeen } from './readStatus';

export interface Reader {
  id: UserId;
  /** Empty for a person that this device doesn't know. */
  name: string;
}

export interface ReadersInfo {
  read: Reader[];
  unread: Reader[];
}

export const canShowInfo = (chat: ChatRow, message: MessageRow) =>
  chat.type === 'group' &&
  Boolean(chat.reads?.length && message.seq && !message.deleted) &&
  message.from === 'me' &&
  message.kind !== 'system';

export function readersOf(chat: ChatRow, messageSeq: number): ReadersInfo {
  const info: ReadersInfo = { read: [], unread: [] };
  for (const { id, seq, unseen } of chat.reads ?? []) {
    const list = hasSeen(seq, unseen, messageSeq) ? info.read : info.unread;
    list.push({ id, name: PEOPLE.get(id)?.name ?? '' });
  }
  // One for both lists: `localeCompare` makes a new one for each comparison on the phone.
  const { compare } = new Intl.Collator();
  const byName = (a: Reader, b: Reader) => compare(a.name, b.name);
  info.read.sort(byName);
  info.unread.sort(byName);
  return info;
}

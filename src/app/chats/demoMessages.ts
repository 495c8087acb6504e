/** Messages and reactions of the demo, which live in the chat list alone. */

import type { ChatId, MessageId } from '#/base/ids';
import type { Store } from '#/base/store';
import { withMessage, withRow } from '#/engine/rows';
import { hhmm, todayLabel } from '#/model/messages/dayLabels';
import type { ChatRow, MessageRow } from '#/model/records';

export function sendInDemo(
  chats: Store<ChatRow[]>,
  chatId: ChatId,
  text: string,
  more: Pick<MessageRow, 'replyTo' | 'forwarded'> = {},
): void {
  // One reading of the clock serves the id, the time shown and the chat's activity, so that they
  // agree with each other.
  const now = new Date();
  const time = hhmm(now);
  const message: MessageRow = {
    id: `new-${now.getTime()}`,
    from: 'me',
    kind: 'text',
    text,
    day: todayLabel(),
    time,
    status: 'sent',
    ...more,
  };
  // The new message goes to the end of the list, and the row's activity and list time move along
  // with it.
  const add = (row: ChatRow): ChatRow => ({
    ...row,
    activity: now.getTime(),
    listTime: time,
    messages: [...row.messages, message],
  });
  chats.change((rows) => withRow(rows, chatId, add));
}

export function reactInDemo(
  chats: Store<ChatRow[]>,
  chatId: ChatId,
  messageId: MessageId,
  emoji: string,
): void {
  const toggle = (message: MessageRow): MessageRow => {
    const who = message.reactions?.[emoji] ?? [];
    const others = who.filter((id) => id !== 'me');
    // If taking out "me" made the list shorter, the user had reacted already and the shorter list
    // stands: `['ani', 'me']` becomes `['ani']`. Otherwise "me" is added at the end: `['ani']`
    // becomes `['ani', 'me']`.
    const next = others.length < who.length ? others : [...who, 'me'];
    return { ...message, reactions: { ...message.reactions, [emoji]: next } };
  };
  chats.change((rows) => withRow(rows, chatId, (row) => withMessage(row, messageId, toggle)));
}

/*
 * Checks the unread divider through its two steps: `unreadMarkOnPhone` fixes a mark from the chat
 * at opening, and `unreadShown` applies that mark to a list of messages. The table uses the same
 * messages for both steps. The last test passes other messages to the second step, as if the chat
 * had changed while it was open.
 */
import { expect, test } from 'vitest';
import type { MessageRow } from '#/model/records';
import { unreadMarkOnPhone, unreadShown } from './unreadMark';

const row = (seq: number, from = 'sari', more: Partial<MessageRow> = {}): MessageRow => ({
  id: `m${seq}`,
  from,
  kind: 'text',
  text: 'Hi',
  day: 'Today',
  time: '09:00',
  seq,
  ...more,
});

/** Messages 95 to 110, of which 103 and 104 are the user's own. */
const messages = Array.from({ length: 16 }, (_, index) =>
  row(95 + index, index === 8 || index === 9 ? 'me' : 'sari'),
);
/**
 * With `unread` at 0 the mark is made from `readSeq`. Messages 101 to 110 come after it, and
 * without the user's own two that leaves 8.
 */
const direct = { id: 'c', type: 'private' as const, unread: 0, readSeq: 100, messages };

// After the name come the chat, the newest message shown before, the count at opening and the
// expected divider. With 105 shown before, which is ahead of `readSeq`, the 10 at opening is
// ignored and 106 to 110 give 5. With `unread` at 4 and no `readSeq`, the mark is 110 - 4 = 106,
// so the divider is at m107.
test.each([
  ['the count at opening, when it is the larger', direct, 0, 10, { id: 'm101', count: 10 }],
  ['the loaded messages, when they are more', direct, 0, 3, { id: 'm101', count: 8 }],
  ['nothing that this phone has shown', direct, 110, 10, { count: 0 }],
  ['what came after the phone last showed it', direct, 105, 10, { id: 'm106', count: 5 }],
  ['nothing without a read mark', { ...direct, readSeq: undefined }, 0, 5, { count: 0 }],
  [
    'nothing for the admins of a channel',
    { ...direct, type: 'channel' as const, admins: ['me'] },
    0,
    5,
    { count: 0 },
  ],
  ['none of the own messages', { ...direct, messages: [row(101, 'me')] }, 0, 0, { count: 0 }],
  [
    'the newest messages of a chat that still has an unread count',
    { ...direct, readSeq: undefined, unread: 4 },
    0,
    0,
    { id: 'm107', count: 4 },
  ],
])('the divider counts %s', (_name, chat, seen, atOpen, divider) => {
  expect(unreadShown(chat.messages, unreadMarkOnPhone(chat, seen, atOpen))).toEqual(divider);
});

test('chats without sequence numbers count from the end', () => {
  // Without any `seq` the mark holds the id of the second message from the end, m4, and its count
  // is shown unchanged.
  const plain = [1, 2, 3, 4, 5].map((n) => ({ ...row(n), seq: undefined }));
  const mark = unreadMarkOnPhone({ ...direct, unread: 2, messages: plain });
  expect(unreadShown(plain, mark)).toEqual({ id: 'm4', count: 2 });
});

test('messages that arrive while the chat is open are never unread, and system notices do not count', () => {
  const mark = unreadMarkOnPhone(direct);
  // Holds 95 to 101, a notice at 102 and a late 111. The mark covers 101 to 110, so 111 is left
  // out, and the notice isn't counted, which leaves 1.
  const later = [...messages.slice(0, 7), row(102, 'sari', { kind: 'system' }), row(111)];
  expect(unreadShown(later, mark)).toEqual({ id: 'm101', count: 1 });
  expect(unreadShown([row(111)], mark)).toEqual({ count: 0 });
});

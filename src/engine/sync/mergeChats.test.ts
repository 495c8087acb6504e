/*
 * Checks how chat rows are rebuilt from conversation records while keeping what only the rows
 * hold, such as unsent messages and local previews. Most tests build rows with one merge, change
 * them or the record, and merge again. Object identity matters as much as content here: an
 * unchanged row must stay the same object.
 */
import { expect, test, vi } from 'vitest';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import { mergeChats, mergeKeepingRemoved, withoutLocalMessage } from './mergeChats';

const ME = 'ani';

/**
 * Each message is `seq` minutes after the epoch, so expected times can be worked out: message 10
 * is at 600,000 ms.
 */
const message = (seq: number, more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  senderId: 'budi',
  kind: 'text',
  body: `text ${seq}`,
  createdAt: new Date(seq * 60_000).toISOString(),
  seq,
  ...more,
});

const chat = (lastSeq: number, more: Partial<Conversation> = {}): Conversation => ({
  id: 'c1',
  kind: 'group',
  title: 'Trip',
  createdAt: new Date(0).toISOString(),
  last: message(lastSeq),
  lastSeq,
  unread: 0,
  rev: lastSeq,
  members: [
    { userId: ME, name: 'Ani', role: 'owner', lastReadSeq: 0 },
    { userId: 'budi', name: 'Budi', role: 'member', lastReadSeq: 0 },
  ],
  ...more,
});

/**
 * Without `afterSeq` the key is left out altogether, which stands for a message with no remembered
 * position.
 */
const unsent = (id: string, afterSeq?: number): MessageRow => ({
  id,
  from: 'me',
  kind: 'text',
  text: id,
  day: 'Today',
  time: '08:00',
  status: 'sending',
  ...(afterSeq !== undefined && { afterSeq }),
});

/**
 * Without `messages` no history is passed, as when only the chat list was read, and the record's
 * `last` is the only message it brings.
 */
const merge = (rows: ChatRow[], to: Conversation, messages?: KeptMessage[]) =>
  mergeChats(rows, [to], ME, messages && { id: to.id, messages, hasOlder: false });
const ids = ([row]: ChatRow[]) => row!.messages.map(({ id }) => id);
/**
 * Appends to a copy of the row, so the rows passed in stay as they were.
 */
const withUnsent = ([row]: ChatRow[], ...more: MessageRow[]) => [
  { ...row!, messages: [...row!.messages, ...more] },
];

test('unchanged chats keep their row objects, an equal new record included', () => {
  const first = merge([], chat(3));
  expect(merge(first, chat(3))[0]).toBe(first[0]);
  expect(merge(first, chat(4))[0]).not.toBe(first[0]);
  // The chat list names who wrote the last message.
  const [me, budi] = chat(3).members;
  const renamed = chat(3, { members: [me!, { ...budi!, name: 'Bud' }] });
  expect(merge(first, renamed)[0]).not.toBe(first[0]);
});

// The getter counts how often `body` is read. One conversion may read it several times, so `first`
// is the baseline and later counts are compared with it. Fake timers keep the day fixed until the
// test moves it on.
test('a message is only converted again when something that its row shows has changed', () => {
  vi.useFakeTimers({ now: new Date('2026-03-02T12:00') });
  let conversions = 0;
  const own = Object.defineProperty(message(1, { senderId: ME }), 'body', {
    get: () => {
      conversions += 1;
      return 'Hello';
    },
  });
  const [me, budi] = chat(1).members;
  const unread = merge([], chat(1), [own]);
  const first = conversions;
  const older = merge(unread, chat(3), [own, message(2), message(3)]);
  expect(older[0]!.messages[0]).toBe(unread[0]!.messages[0]);
  // Budi has now read up to 4, past the own message 1, so its status changes to read without
  // `body` being read again.
  const members = [me!, { ...budi!, lastReadSeq: 4 }];
  const read = merge(older, chat(4, { members }), [own, message(4)]);
  expect(read[0]!.messages[0]!.status).toBe('read');
  expect(conversions).toBe(first);
  vi.setSystemTime(new Date('2026-03-03T12:00'));
  merge(read, chat(5, { members }), [own]);
  expect(conversions).toBe(2 * first);
  vi.useRealTimers();
});

// The second merge has no history, and its record still carries message 3 with its text. The new
// unread count must be taken over, but not that text.
test('the list does not bring back a text that a later read of the history has shown as deleted', () => {
  const read = merge([], chat(3), [message(2), message(3, { deleted: true, body: '' })]);
  expect(merge(read, chat(3, { unread: 1 }))[0]).toMatchObject({
    unread: 1,
    messages: [{ id: 'm2' }, { id: 'm3', deleted: true }],
  });
});

// `placed` followed message 10, so it stays ahead of 11 although both were missing from the first
// rows. `new` has no `afterSeq` and stays last.
test('unsent messages keep their position after the message they followed', () => {
  const rows = withUnsent(merge([], chat(10)), unsent('placed', 10), unsent('new'));
  const later = merge(rows, chat(12), [message(10), message(11), message(12)]);
  expect(ids(later)).toEqual(['m10', 'placed', 'm11', 'm12', 'new']);
});

// The two copies are matched by the id `m11`. The preview exists only on the local row, so it
// would be lost if the server's message simply replaced it.
test("the server's copy takes the place of the unsent row and keeps its local preview", () => {
  const sent = { ...unsent('m11', 10), preview: 'file:photo' };
  const rows = withUnsent(merge([], chat(10)), sent, unsent('next', 10));
  const [row] = merge(rows, chat(11), [message(10), message(11, { senderId: ME })]);
  expect(ids([row!])).toEqual(['m10', 'm11', 'next']);
  expect(row!.messages[1]).toMatchObject({ seq: 11, preview: 'file:photo' });
});

test('a message just sent stays until the list has caught up with it', () => {
  const sent: MessageRow = { ...unsent('mine', 10), status: 'sent', seq: 11 };
  const rows = withUnsent(merge([], chat(10)), sent);
  expect(ids(merge(rows, chat(10), [message(10)]))).toEqual(['m10', 'mine']);
  // The list has now reached 11, the sent message's `seq`, so the history decides, and it doesn't
  // contain `mine`.
  expect(ids(merge(rows, chat(11), [message(10)]))).toEqual(['m10']);
});

test('a group that the user was removed from stays, and is a group again when the user is back', () => {
  const notice = message(11, { kind: 'system', body: `removed:[{"id":"${ME}","name":"Ani"}]` });
  const removed = new Map([['c1', chat(11, { last: notice })]]);
  // The server's list is empty here, and the chat comes from `removed` alone. The id of its notice
  // becomes `exitId`.
  const rows = mergeKeepingRemoved(merge([], chat(10)), [], removed, ME);
  expect(rows[0]).toMatchObject({ removed: true, exitId: 'm11', members: 'No longer a member' });
  expect(mergeKeepingRemoved(rows, [], removed, ME)[0]).toBe(rows[0]);
  // `removed` still holds the chat, but the record in the list takes precedence.
  const [back] = mergeKeepingRemoved(rows, [chat(12)], removed, ME);
  expect(back).not.toHaveProperty('removed');
  expect(back!.members).toBe('2 members');
});

test('removing the only unsent message puts the chat back to its last message', () => {
  const [row] = withUnsent(merge([], chat(10)), unsent('mine', 10));
  // Imitates a row that the unsent message had moved up in the list, so the test can see its
  // activity fall back to message 10's time.
  const moved = { ...row!, activity: Date.now(), listTime: '08:00' };
  const left = withoutLocalMessage(moved, 'mine', chat(10), ME);
  expect(left).toMatchObject({ activity: 600_000, messages: [{ id: 'm10' }] });
});

/*
 * Checks small rules around chats and messages: lists of days and links, readers, reports, polls,
 * refusals, channels, looks and retention periods. Most cases start from the message and chat
 * builders below and change just the fields that matter. The names registered in the test on
 * readers are shared state that the test on refusals uses again, so these two depend on their
 * order.
 */
import { expect, test } from 'vitest';
import { channelErrorKey, isChannelReader, leavingEndsChannel } from './chats/channels';
import { textSizeId, textSizePx, wallpaperColor, wallpaperId } from './chats/chatLooks';
import { directE2eeError, groupE2eeError, sendRefusedText } from './chats/refusals';
import { retentionOptions, retentionShort } from './chats/retention';
import {
  canReport,
  reportBody,
  reportIncludeByDefault,
  reportMessage,
  reportPerson,
} from './marks/reports';
import { daysOf, linksOf } from './messages/messageLists';
import { canCreatePoll, pollIds, pollPercent, pollVoteError, withVote } from './messages/polls';
import { canShowInfo, readersOf } from './messages/readers';
import { registerPeople } from './people/people';
import type { ChatRow, MessageRow } from './records';

/**
 * By default a sent text message from somebody else, whose text equals its id.
 */
const message = (id: string, more: Partial<MessageRow> = {}): MessageRow => ({
  id,
  from: 'u1',
  kind: 'text',
  text: id,
  day: 'Today',
  time: '09:00',
  seq: 1,
  ...more,
});
/**
 * The cast lets a test name only the fields that it needs.
 */
const chat = (more: Partial<ChatRow> = {}) =>
  ({ id: 'c1', name: 'Ann', type: 'private', live: true, memberIds: ['u1'], ...more }) as ChatRow;

test('days are listed newest first, each with its first message', () => {
  const list = [
    message('0', { day: 'May 1', op: true }),
    message('1', { day: 'May 2' }),
    message('2', { day: 'May 2' }),
    message('3'),
  ];
  expect(daysOf(list)).toEqual([
    { day: 'Today', id: '3' },
    { day: 'May 2', id: '1' },
  ]);
});

test('a link shared again stands at its newest message', () => {
  // The first address returns in message 2 in other capitals. It counts as the same link, takes
  // the newer spelling and moves to message 2, while the deleted message adds nothing.
  const list = [
    message('1', { text: 'https://a.id https://b.id' }),
    message('2', { text: 'www.c.id HTTPS://A.id', time: '10:00' }),
    message('3', { text: 'https://d.id', deleted: true }),
  ];
  expect(linksOf(list).map(({ text, messageId }) => [text, messageId])).toEqual([
    ['www.c.id', '2'],
    ['HTTPS://A.id', '2'],
    ['https://b.id', '1'],
  ]);
  expect(linksOf(list.slice(0, 2))).toHaveLength(3);
});

test('readers are told apart by their marks and the ranges that they skipped', () => {
  // The test on refusals expects the name Zoe for t1 without registering anybody, so it fails when
  // run without this call.
  registerPeople(
    [
      { userId: 't1', name: 'Zoe' },
      { userId: 't2', name: 'ann' },
    ],
    'me',
  );
  // For message 5, a mark at exactly 5 counts as read. The mark of t3 is at 9, but its unseen
  // range from 5 to 6 covers the message, so t3 is unread.
  const group = chat({
    type: 'group',
    reads: [
      { id: 't1', seq: 5 },
      { id: 't2', seq: 9 },
      { id: 't3', seq: 9, unseen: [[5, 6]] },
    ],
  });
  // Readers are sorted by name regardless of case; by character codes "Zoe" would come before
  // "ann".
  expect(readersOf(group, 5)).toEqual({
    read: [
      { id: 't2', name: 'ann' },
      { id: 't1', name: 'Zoe' },
    ],
    unread: [{ id: 't3', name: '' }],
  });
  const own = message('1', { from: 'me' });
  // The details need an own message that has a seq, in a chat with read marks.
  expect(canShowInfo(group, own)).toBe(true);
  expect(canShowInfo(group, { ...own, seq: undefined })).toBe(false);
  expect(canShowInfo(group, message('1'))).toBe(false);
  expect(canShowInfo({ ...group, reads: [] }, own)).toBe(false);
});

const poll = '\u0001qm-poll:{"q":"Q","o":["a","b"]}';

// Each row gives the changed fields, the position of the switch and the text expected in the
// report. A locked message sends no text even with the switch on, and a poll is sent as readable
// lines, not as its JSON.
test.each<[Partial<MessageRow>, boolean, string | undefined]>([
  [{}, true, 'm'],
  [{}, false, undefined],
  [{ locked: true }, true, undefined],
  [{ secure: true }, true, 'm'],
  [{ text: 'x'.repeat(4001) }, true, 'x'.repeat(4000)],
  [{ kind: 'poll', text: poll }, true, 'Q\n\u2022 a\n\u2022 b'],
  [{ kind: 'file', text: '', fileName: 'a.pdf' }, true, 'a.pdf'],
])('reporting %j with the switch at %s sends %j', (given, isIncluded, text) => {
  const target = reportMessage(chat(), message('m', given), 'Ann')!;
  // The note must be trimmed before it is cut: cutting " nnn…" at 1000 first would leave 999
  // letters.
  const body = reportBody(target, 'spam', ` ${'n'.repeat(1200)}`, isIncluded);
  expect(body).toEqual({
    userId: 'u1',
    conversationId: 'c1',
    messageId: 'm',
    reason: 'spam',
    note: 'n'.repeat(1000),
    includeMessage: text !== undefined,
    ...(text !== undefined && { text }),
  });
});

test('people are reported from their direct chat, messages from any live one', () => {
  const target = reportPerson(chat())!;
  // The keys are compared because toEqual would accept members that are present but undefined.
  expect(Object.keys(reportBody(target, 'other', ' ', true))).toEqual([
    'userId',
    'conversationId',
    'reason',
    'note',
    'includeMessage',
  ]);
  expect(reportPerson(chat({ type: 'group' }))).toBeUndefined();
  for (const change of [{ from: 'me' }, { deleted: true }, { kind: 'system' }, { op: true }]) {
    expect(canReport(chat(), message('m', change as Partial<MessageRow>))).toBe(false);
  }
  expect(canReport(chat({ live: undefined }), message('m'))).toBe(false);
  const plain = message('m');
  const messages = [plain, { ...plain, secure: true }, { ...plain, locked: true }] as MessageRow[];
  // For a secure message the switch merely starts off; the table above shows that its text is sent
  // once it is on.
  expect(messages.map(reportIncludeByDefault)).toEqual([true, false, false]);
});

test('votes', () => {
  // Voting toggles an option when several are allowed, and the result is sorted. With a single
  // choice the new vote replaces the old one.
  expect(withVote({ mine: [3, 1], multiple: true }, 0)).toEqual([0, 1, 3]);
  expect(withVote({ mine: [3, 1], multiple: true }, 1)).toEqual([3]);
  expect(withVote({ mine: [3], multiple: false }, 0)).toEqual([0]);
  // One of eight is 12.5 and rounds to 13. More votes than voters stop at 100, and no voters give
  // 0 instead of a division by zero.
  const shares = [pollPercent(1, 3), pollPercent(1, 8), pollPercent(2, 1), pollPercent(1, 0)];
  expect(shares).toEqual([33, 13, 100, 0]);
  const sent = Array.from({ length: 60 }, (_, i) => message(`${i}`, { kind: 'poll' }));
  const waiting = message('x', { kind: 'poll', seq: undefined });
  // Of 60 polls the last 50 are expected. The waiting one has no seq and must not use up a place,
  // or the list would begin at 11.
  expect(pollIds([...sent, waiting])).toEqual(sent.slice(10).map(({ id }) => id));
  expect(canCreatePoll(chat())).toBe(true);
  for (const no of [{ type: 'channel' }, { blocked: true }, { frozen: true }, { removed: true }]) {
    expect(canCreatePoll(chat(no as Partial<ChatRow>))).toBe(false);
  }
});

test('refusals are told by their code before their status', () => {
  // The translator is replaced by one that returns its key, so the expectations don't depend on
  // wording.
  const key = (error?: object) => pollVoteError(error, (name) => name);
  // Both errors have status 404. The known code decides the first; the unknown code "x" leaves the
  // second to its status.
  expect(key({ status: 404, code: 'poll_closed' })).toBe('shared.poll.closed');
  expect(key({ status: 404, code: 'x' })).toBe('shared.poll.gone');
  expect(key({ status: 403, code: 'group_frozen' })).toBe('shared.group.frozen');
  expect(key()).toBe('shared.poll.failed');
  expect(channelErrorKey({ code: 'channel_limit' })).toBe('shared.channel.limit');
  expect(channelErrorKey(null)).toBe('shared.channel.failed');
  expect(groupE2eeError({ code: 'members_without_keys', userIds: ['t1', 'nobody'] })).toContain(
    'Zoe, The other person',
  );
  expect(directE2eeError({ code: 'members_without_keys' })).toBeTruthy();
  expect(directE2eeError({ code: 'forbidden' })).toBeUndefined();
  expect(sendRefusedText({ status: 413 })).toContain('too large');
});

test('a channel lives as long as somebody runs it', () => {
  const own = chat({ type: 'channel', owner: 'me', admins: ['me'] });
  expect(leavingEndsChannel(own)).toBe(true);
  expect(leavingEndsChannel({ ...own, admins: ['me', 'u1'] })).toBe(false);
  expect(isChannelReader(own)).toBe(false);
  // The owner is still "me" here, so being a reader depends on the admins and not on the owner.
  expect(isChannelReader({ ...own, admins: ['u1'] })).toBe(true);
});

test('stored looks that are no longer offered fall back', () => {
  expect([wallpaperId('sky'), wallpaperId('gone'), wallpaperId(undefined)]).toEqual([
    'sky',
    'default',
    'default',
  ]);
  expect(wallpaperColor('sky', 'dark')).toBe('#0e1622');
  expect(wallpaperColor('default', 'dark')).toBeUndefined();
  // The unknown id "huge" falls back to a size of 15 pixels.
  expect(textSizePx(textSizeId('huge'))).toBe(15);
});

test('periods have names, odd ones their seconds', () => {
  // The values are seconds: 0, then 1, 3, 7, 30 and 90 days.
  expect(retentionOptions().map(({ value }) => value)).toEqual([
    0, 86_400, 259_200, 604_800, 2_592_000, 7_776_000,
  ]);
  // One second is not among the options but still gets a readable text.
  expect([retentionShort(604_800), retentionShort(0), retentionShort(1)]).toEqual([
    '1 week',
    '0 seconds',
    '1 second',
  ]);
});

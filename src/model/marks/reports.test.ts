/*
 * Checks which people and messages can be reported and exactly what a report carries, building a
 * target first and then the body from it.
 */
import { expect, test } from 'vitest';
import type { MessageRow } from '#/model/records';
import { chat, message } from '#test/sampleRows';
import {
  canReport,
  reportBody,
  reportIncludeByDefault,
  reportMessage,
  reportPerson,
} from './reports';

const poll = '\u0001qm-poll:{"q":"Q","o":["a","b"]}';

// The third column is the text expected in the report, with undefined meaning none. A locked
// message withholds its text even with the switch on, while a secure one sends it.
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
  // The leading space is trimmed before the cut, so the note keeps 1000 letters.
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
  // Keys are listed because `toEqual` would accept a `text` or `messageId` that is present but
  // undefined.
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
  // The switch starts on only for a message that is neither secure nor locked.
  const plain = message('m');
  const messages = [plain, { ...plain, secure: true }, { ...plain, locked: true }] as MessageRow[];
  expect(messages.map(reportIncludeByDefault)).toEqual([true, false, false]);
});

/*
 * Checks which rows open a day or a run, and then which row objects survive a second call that is
 * given the previous rows. The second part compares by identity, since an unchanged row must be
 * the very same object.
 */
import { expect, test } from 'vitest';
import { registerPeople } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import { messageRows } from './messageRows';

const message = (id: string, from = 'r1', more: Partial<MessageRow> = {}): MessageRow => ({
  id,
  from,
  kind: 'text',
  text: id,
  day: 'Today',
  time: '09:00',
  ...more,
});

/** "d" is a day heading, "f" the first of a run. */
const marks = (messages: MessageRow[]) =>
  messageRows(messages).map((row) => `${row.m.id}${row.newDay ? 'd' : ''}${row.first ? 'f' : ''}`);

// A system message ends a run even when its sender is the same, so 3 opens a new one. An op row is
// removed before neighbours are compared, so there 3 continues the run of 1.
test.each([
  [
    [message('1'), message('2'), message('3'), message('4', 'r2')],
    ['1df', '2', '3', '4f'],
  ],
  [
    [message('1'), message('2', 'r1', { kind: 'system' }), message('3')],
    ['1df', '2', '3f'],
  ],
  [
    [message('1', 'r1', { day: 'May 1' }), message('2')],
    ['1df', '2df'],
  ],
  [
    [message('1'), message('2', 'r2', { op: true }), message('3')],
    ['1df', '3'],
  ],
  [[], []],
])('runs and days are marked', (messages, expected) => {
  expect(marks(messages)).toEqual(expected);
});

test('only rows that look different are new objects', () => {
  const list = [
    message('1', 'r1', { reactions: { x: ['me'] } }),
    message('2', 'r2'),
    message('3', 'r1', { replyTo: '1' }),
  ];
  const rows = messageRows(list);
  // The clones share no objects with the originals and carry an extra `edited` key without a
  // value; neither may count as a change.
  const copies = list.map((each) => ({ ...structuredClone(each), edited: undefined }));
  const kept = messageRows([...copies, message('4')], rows).slice(0, 3);
  expect(kept.map((row, i) => row === rows[i])).toEqual([true, true, true]);

  // Row 3 changes as well, because it quotes message 1.
  const reacted = [{ ...list[0]!, reactions: { x: ['me', 'r2'] } }, ...list.slice(1)];
  expect(messageRows(reacted, rows).map((row, i) => row === rows[i])).toEqual([false, true, false]);

  // Only row 2 shows r2, so the rename must leave the other two alone.
  registerPeople([{ userId: 'r2', name: 'New' }], 'me');
  expect(messageRows(list, rows).map((row, i) => row === rows[i])).toEqual([true, false, true]);
});

test('older messages loaded above leave the rows below alone', () => {
  const list = [message('2', 'r1', { replyTo: '1' }), message('3', 'r2'), message('4', 'r1')];
  const rows = messageRows(list);
  expect(rows[0]?.replied).toBeUndefined();
  const longer = messageRows([message('1', 'r3'), ...list], rows);
  expect(longer[1]?.replied?.id).toBe('1');
  expect([longer[2], longer[3]]).toEqual([rows[1], rows[2]]);
  // The line above compares contents only; this one proves that the row was reused although its
  // index moved by one.
  expect(longer[3]).toBe(rows[2]);
});

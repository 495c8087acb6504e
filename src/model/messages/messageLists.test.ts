/*
 * Checks on small hand-made lists, oldest message first, that both results come out newest first.
 */
import { expect, test } from 'vitest';
import { message } from '#test/sampleRows';
import { daysOf, linksOf } from './messageLists';

test('days are listed newest first, each with its first message', () => {
  const list = [
    message('0', { day: 'May 1', op: true }),
    message('1', { day: 'May 2' }),
    message('2', { day: 'May 2' }),
    message('3'),
  ];
  // Message 0 is an op row, so May 1 gets no mark; May 2 points to 1, the earlier of its two.
  expect(daysOf(list)).toEqual([
    { day: 'Today', id: '3' },
    { day: 'May 2', id: '1' },
  ]);
});

test('a link that was shared twice is listed with its newest message', () => {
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

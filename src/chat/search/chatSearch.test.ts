import { expect, test, vi } from 'vitest';
import { createChatState } from '#/chat/chatState';
import { encodePoll } from '#/model/bodies/pollBody';
import type { MessageRow } from '#/model/records';
import { createChatSearch, hitIndex, searchMatches } from './chatSearch';

const poll = encodePoll({ question: 'Lunch?', options: ['Rice', 'Soup'], multiple: false });
const messages = [
  { id: 'a', text: 'LUNCH at noon' },
  { id: 'gone', text: 'lunch', deleted: true },
  { id: 'b', text: '', fileName: 'Lunch.pdf' },
  { id: 'other', text: '😀 dinner' },
  { id: 'c', text: poll },
] as MessageRow[];

test.each([
  ['  Lunch ', ['a', 'b', 'c']],
  ['l', []],
  ['😀', []],
  ['qm-poll', []],
])('the query %j matches %j', (query, ids) => {
  expect(searchMatches(messages, query)).toEqual(ids);
});

test('the search starts at the newest match and wraps around in both directions', () => {
  const jumpTo = vi.fn();
  const search = createChatSearch(createChatState(), () => messages, jumpTo);
  search.type('lunch');
  for (const step of [search.older, search.older, search.older, search.newer]) step();
  search.type('nothing');
  search.older();
  expect(jumpTo.mock.calls.flat()).toEqual(['c', 'b', 'a', 'c', 'a']);
});

test('the number of the hit follows its message when the matches change', () => {
  expect(hitIndex(['older', 'a', 'b'], 'a')).toBe(1);
  expect(hitIndex(['a', 'b'], 'deleted')).toBe(1);
});

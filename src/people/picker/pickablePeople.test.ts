/*
 * Runs chat rows through `peopleOf` and the result through `offeredPeople` or `withMatched`,
 * comparing ids or names in order.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { offeredPeople, peopleOf, withMatched } from './pickablePeople';

/**
 * Defaults to a live private chat, so each test names just what differs.
 */
const chat = (id: string, more: Partial<ChatRow> = {}) =>
  ({ id, name: `Name of ${id}`, type: 'private', hue: 1, live: true, ...more }) as ChatRow;

test('offers the people of live direct chats by name, without those already chosen', () => {
  // The last three drop out: one has no member, one is not live, one is a group.
  const people = peopleOf([
    chat('a', { memberIds: ['ani'] }),
    chat('b', { memberIds: ['budi'] }),
    chat('c', { memberIds: [] }),
    chat('d', { memberIds: ['demo'], live: undefined }),
    chat('e', { memberIds: ['eko', 'fitri'], type: 'group' }),
  ]);
  const ids = (exclude: string[], typed: string) =>
    offeredPeople(people, exclude, typed).map(({ id }) => id);
  expect(ids([], '  ')).toEqual(['ani', 'budi']);
  expect(ids(['ani'], '')).toEqual(['budi']);
  // Matches "Name of a" whatever the case; the id "ani" plays no part.
  expect(ids([], 'OF A')).toEqual(['ani']);
});

test('matched phone contacts follow the people, and nobody is listed twice', () => {
  const people = peopleOf([chat('a', { memberIds: ['ani'] })]);
  const matched = ['budi', 'ani'].map((id) => ({ id, name: id }));
  expect(withMatched(people, matched).map(({ name }) => name)).toEqual(['Name of a', 'budi']);
  // The same array comes back, not a copy.
  expect(withMatched(people, [])).toBe(people);
});

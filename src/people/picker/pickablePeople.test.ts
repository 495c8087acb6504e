import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { offeredPeople, peopleOf } from './pickablePeople';

const chat = (id: string, more: Partial<ChatRow> = {}) =>
  ({ id, name: `Name of ${id}`, type: 'private', hue: 1, live: true, ...more }) as ChatRow;

test('offers the people of live direct chats by name, without those already chosen', () => {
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
  expect(ids([], 'OF A')).toEqual(['ani']);
});

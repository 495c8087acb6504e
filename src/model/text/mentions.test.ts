/*
 * Checks how mentions are found in a finished text, resolved to ids and typed into a draft. The
 * shared candidates pair a name with a longer one that begins with it, and a small helper prints
 * spans as bracketed text, so a table row shows both the split and the ids. The group cases read
 * names from the people registry, which has to be filled first, while the others work on plain
 * arrays.
 */
import { expect, test } from 'vitest';
import { registerPeople } from '#/model/people/people';
import type { ChatRow } from '#/model/records';
import { insertMention, mentionAt, mentionSuggestions } from './mentionInput';
import {
  chatMentionables,
  mentionable,
  mentionedIds,
  namesPerson,
  splitMentions,
} from './mentions';

const ANN = { id: 'u1', name: ' Ann ' };
const ANN_LEE = { id: 'u2', name: 'Ann Lee' };
const ALL = mentionable([], 'me');

const marked = (text: string, candidates = [ANN, ANN_LEE, ...ALL]) =>
  splitMentions(text, candidates)
    .map((span) => (span.userId ? `[${span.text}=${span.userId}]` : span.text))
    .join('');

test.each([
  ['hi @ann LEE!', 'hi [@ann LEE=u2]!'],
  ['@Ann', '[@Ann=u1]'],
  ['@Ann Leeds', '[@Ann=u1] Leeds'],
  ['@Anna, @Ann_', '@Anna, @Ann_'],
  ['me@ann.id \u00e9@ann', 'me@ann.id \u00e9@ann'],
  ['@@ann @semua', '@[@ann=u1] [@semua=@all]'],
  ['no one', 'no one'],
  ['@', '@'],
])('%j names %s', (text, expected) => {
  expect(marked(text)).toBe(expected);
});

test('names of any script are found, also where lower case is longer', () => {
  const people = [
    { id: 'a', name: '\u0130pek' },
    { id: 'b', name: '\u{1f600} Bo' },
    { id: 'c', name: 'Ann-Marie' },
  ];
  // U+0130 becomes two units in lower case, so the span must be cut by the written length, 4, and
  // not by 5. The emoji is no word character, so its name is filed under an empty first word.
  expect(marked('@\u0130pek @\u{1f600} bo @ann-marie', people)).toBe(
    '[@\u0130pek=a] [@\u{1f600} bo=b] [@ann-marie=c]',
  );
});

test('everyone with a mentioned name is mentioned, all first, twenty at most', () => {
  const twin = { id: 'u3', name: 'ann' };
  expect(mentionedIds('@all @Ann @semua', [ANN, twin, ...ALL])).toEqual(['@all', 'u1', 'u3']);
  const many = Array.from({ length: 25 }, (_, i) => ({ id: `u${i}`, name: `p${i}` }));
  const text = many.map(({ name }) => `@${name}`).join(' ');
  expect(mentionedIds(text, many)).toEqual(many.slice(0, 20).map(({ id }) => id));
  expect(namesPerson('@ann', [ANN], 'u1')).toBe(true);
});

test('a sender mentions the others who have a name', () => {
  const members = [
    { userId: 'u1', name: 'Ann' },
    { userId: 'u2', name: ' ' },
    { userId: 'own', name: 'Me' },
  ];
  expect(mentionable(members, 'own')).toEqual([{ id: 'u1', name: 'Ann' }, ...ALL]);
});

test('only groups offer people, and only admins everyone', () => {
  registerPeople([{ userId: 'mention-1', name: 'Ann' }], 'me');
  // Only the first member is registered above, so the second has no name and drops out.
  const chat = { type: 'group', memberIds: ['mention-1', 'mention-2'], selfName: 'Me' } as ChatRow;
  const ann = { id: 'mention-1', name: 'Ann' };
  expect(chatMentionables(chat)).toEqual([ann]);
  expect(chatMentionables({ ...chat, admins: ['me'] })).toEqual([{ id: '@all', name: 'all' }, ann]);
  // This chat lists no admins, yet both words for everyone are there: highlighting doesn't depend
  // on the reader's role.
  expect(chatMentionables(chat, true)).toEqual([ann, { id: 'me', name: 'Me' }, ...ALL]);
  expect(chatMentionables({ ...chat, type: 'channel' }, true)).toEqual([]);
});

test.each([
  ['@', { start: 0, query: '' }],
  ['hi (@an l', { start: 4, query: 'an l' }],
  ['a@an', undefined],
  ['@an  l', undefined],
  ['@an\nl', undefined],
  ['@ an', undefined],
  [`@${'a'.repeat(41)}`, undefined],
  ['an', undefined],
])('typing %j asks for %j', (typed, found) => {
  // The text behind the cursor must not leak into the query.
  expect(mentionAt(`${typed}rest`, typed.length)).toEqual(found);
});

test('a name is offered by any of its words until it is complete', () => {
  const people = [ANN, ANN_LEE, { id: 'u3', name: ' ' }];
  const offered = (query: string) => mentionSuggestions(people, query).map(({ id }) => id);
  expect(offered('')).toEqual(['u1', 'u2']);
  expect(offered('LE')).toEqual(['u2']);
  // Without its trailing space the query equals "ann", which is complete and drops out; "ann lee"
  // still starts with "ann ".
  expect(offered('ann ')).toEqual(['u2']);
  expect(mentionSuggestions(Array(9).fill(ANN), 'a')).toHaveLength(6);
});

test('exactly one space follows an inserted name', () => {
  const inserted = { text: 'hi @Ann you', cursor: 8 };
  expect(insertMention('hi @a you', 3, 5, ' Ann ')).toEqual(inserted);
  expect(insertMention('hi @ayou', 3, 5, 'Ann')).toEqual(inserted);
});

/*
 * Checks the shared registry of people, the rules for names and initials, and the demo data built
 * on them. `PEOPLE` is one map for the whole module and is not reset between tests, so entries
 * registered in one test are still there in the next.
 */
import { expect, test } from 'vitest';
import { callHistory, initialChats } from '#/model/demo/demoChats';
import { trimInvisible } from '#/model/text/cleanText';
import { hueOf } from './hue';
import { initials, nameOf, PEOPLE, personName, registerPeople, rememberFound } from './people';

test('what is known of a person grows, and a whole record replaces it', () => {
  const whole = { userId: 'p1', name: 'Ann', role: 'member' as const, username: 'ann', bio: 'b' };
  registerPeople(
    [
      { ...whole, avatar: 'a1' },
      { userId: 'self', name: 'Me' },
    ],
    'self',
  );
  // The second person has the id passed as `meId`, and the user's own record is skipped.
  expect(PEOPLE.get('p1')).toMatchObject({ username: 'ann', photo: { user: 'p1', id: 'a1' } });
  expect(PEOPLE.has('self')).toBe(false);
  // A lookup result carries no role, so the username and bio known before survive. The photo does
  // not, because it is taken from the new record alone.
  const found = { id: 'p1', name: 'Ann B', more: 1 };
  expect(rememberFound(found, 'self')).toBe(found);
  expect(PEOPLE.get('p1')).toMatchObject({ name: 'Ann B', username: 'ann', bio: 'b' });
  expect(PEOPLE.get('p1')?.photo).toBeUndefined();
  // With a role the record counts as whole, so an empty username clears the old one.
  registerPeople([{ ...whole, username: '' }], 'self');
  expect(PEOPLE.get('p1')?.username).toBeUndefined();
  expect(nameOf('nobody')).toBe('The other person');
});

test.each([
  ['   ', 'Quelmor user'],
  ['\u200b\u202e\u2800', 'Quelmor user'],
  [undefined, 'Quelmor user'],
  ['\u202e a ', '\u202e a '],
  ['\u0001', '\u0001'],
])('the name %j shows as %j', (name, shown) => {
  expect(personName(name)).toBe(shown);
});

// A closed parenthesis is dropped with its content, but an unclosed one stays and supplies the
// first initial. The emoji row needs splitting by code point, since half a surrogate pair would
// not display.
test.each([
  ['ann (work) \u00b7 lee', 'AL'],
  ['\u00e9mile', '\u00c9'],
  ['\u9ad8\u6a4b \u7531\u7d00', '\u9ad8'],
  ['\uae40 Min', '\uae40'],
  ['(work)', '?'],
  ['(open ann', '(A'],
  ['', '?'],
  ['\u{1f600}x b', '\u{1f600}B'],
])('the initials of %j are %s', (name, letters) => {
  expect(initials(name)).toBe(letters);
});

test('an id always has the same colour', () => {
  // For `ab`, 97 * 31 + 98 is 3105, and the remainder by 360 is 225.
  expect(['me', 'ab', 'a', ''].map(hueOf)).toEqual([240, 225, 97, 0]);
});

test('only the ends are trimmed', () => {
  expect(trimInvisible('\u200b\u0007a\u200bb \u202c')).toBe('a\u200bb');
});

test('demo chats fit together and never count as live', () => {
  const messages = initialChats.flatMap((chat) => chat.messages);
  expect(new Set(messages.map(({ id }) => id)).size).toBe(35);
  expect(initialChats.some((chat) => chat.live)).toBe(false);
  // Senders, reactors, members, admins and called chats must all resolve to one of these ids; `me`
  // stands for the signed-in user.
  const known = new Set([...PEOPLE.keys(), ...initialChats.map(({ id }) => id), 'me']);
  const named = [
    ...messages.flatMap(({ from, reactions = {} }) => [from, ...Object.values(reactions).flat()]),
    ...initialChats.flatMap(({ memberIds, admins = [] }) => [...memberIds, ...admins]),
    ...callHistory.map(({ chatId }) => chatId),
  ];
  expect(named.filter((id) => !known.has(id))).toEqual([]);
  const order = initialChats.map(({ activity }) => activity);
  expect(order).toEqual(order.toSorted((a, b) => b - a));
});

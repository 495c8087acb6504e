/*
 * Runs createKnownContacts on an in-memory store and checks which entries come back through
 * knownFor. The cases cover the size limit, usernames and stored text that is no usable list.
 */
import { expect, test } from 'vitest';
import { memoryMeta } from '#test/memoryMeta';
import { createKnownContacts } from './knownContacts';

test('keeps the 500 newest entries, also when the ids are all digits', async () => {
  const store = memoryMeta();
  const { rememberKnown, knownFor } = createKnownContacts(store);
  // Descending, so that an object's numeric key order would drop the wrong end.
  const ids = Array.from({ length: 500 }, (_, at) => String(1000 - at));
  // The ids run from 1000 down to 501. Saving 1000 again moves it to the newest end, which leaves
  // 999 oldest; adding 7 makes 501 entries, so 999 alone is dropped.
  await Promise.all([...ids, '1000', '7'].map((id) => rememberKnown(id, `+62811${id}`)));
  expect(await Promise.all(['999', '998', '1000', '7'].map(knownFor))).toEqual([
    undefined,
    '+62811998',
    '+628111000',
    '+628117',
  ]);
  expect(Object.keys(JSON.parse((await store.getMeta('known-contacts'))!))).toHaveLength(500);
});

test('a username does not replace a number', async () => {
  const { rememberKnown, knownFor } = createKnownContacts(memoryMeta());
  await rememberKnown('ani', '+628111');
  await rememberKnown('ani', '@ani_l');
  expect(await knownFor('ani')).toBe('+628111');
});

// Cut-off JSON, an array and null each read as an empty list, and the next save replaces them.
test.each(['{"ani":"+62', '[{"ani":"+62"}]', 'null'])('%s counts as empty', async (text) => {
  const store = memoryMeta();
  await store.setMeta('known-contacts', text);
  const { rememberKnown, knownFor } = createKnownContacts(store);
  await rememberKnown('budi', 'budi@example.org');
  expect([await knownFor('ani'), await knownFor('budi')]).toEqual([undefined, 'budi@example.org']);
});

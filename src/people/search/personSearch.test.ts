import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import type { FoundUser } from '#/net/records';
import { createPersonSearch } from './personSearch';

const ani = { id: 'ani', name: 'Ani' };

/** A lookup that answers when the test says so. */
function heldLookup() {
  const asked: { value: string; answer(user: FoundUser): void }[] = [];
  const lookup = (value: string) =>
    new Promise<FoundUser>((answer) => {
      asked.push({ value, answer });
    });
  return { asked, lookup };
}

test('looks up what the text means and keeps it with the person found', async () => {
  const search = createPersonSearch();
  search.edit('0812 3456 789');
  await search.search(async () => ani);
  expect(search.state()).toMatchObject({
    found: { user: ani, value: '+628123456789' },
    busy: false,
  });
});

test('an answer that comes after the next edit is dropped', async () => {
  const search = createPersonSearch();
  const { asked, lookup } = heldLookup();
  search.edit('0812 3456 789');
  const first = search.search(lookup);
  search.edit('0812 3456 780');
  expect(search.state().busy).toBe(false);
  const second = search.search(lookup);
  asked[0]!.answer(ani);
  await first;
  expect(search.state()).toMatchObject({ busy: true });
  expect(search.state().found).toBeUndefined();
  asked[1]!.answer({ id: 'budi', name: 'Budi' });
  await second;
  expect(search.state().found).toEqual({
    user: { id: 'budi', name: 'Budi' },
    value: '+628123456780',
  });
});

test.each([
  [new ApiError(404, 'not_found', ''), 'There is no Quelmor account with that number or email.'],
  [new ApiError(429, 'rate_limited', ''), 'Too many searches. Try again later.'],
  [new ApiError(403, 'forbidden', ''), 'Failed. Check your connection.'],
  [new TypeError('offline'), 'Failed. Check your connection.'],
])('says why it failed: %s', async (error, text) => {
  const search = createPersonSearch();
  search.edit('@ayu_lestari');
  await search.search(() => Promise.reject(error));
  expect(search.state()).toMatchObject({ busy: false, error: text });
  search.edit('@ayu');
  expect(search.state().error).toBeUndefined();
});

test('a chat that could not begin leaves the person there to try again', async () => {
  const search = createPersonSearch();
  const opened: string[] = [];
  const open = (id: string) => void opened.push(id);
  search.edit('@ayu_lestari');
  await search.search(async () => ani);
  await search.start(() => Promise.reject(new TypeError()), open);
  expect(search.state()).toMatchObject({ found: { user: ani }, busy: false });
  await search.start(async (userId) => `chat-with-${userId}`, open);
  expect(opened).toEqual(['chat-with-ani']);
});

test('a chat that begins after the user went on does not open by itself', async () => {
  const search = createPersonSearch();
  const opened: string[] = [];
  search.edit('@ayu_lestari');
  await search.search(async () => ani);
  const begun = search.start(
    async () => 'c1',
    (id) => void opened.push(id),
  );
  search.leave();
  await begun;
  expect(opened).toEqual([]);
});

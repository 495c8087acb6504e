/*
 * Checks the person search without any interface, by calling its methods in the order a field
 * would and reading its store afterwards. Look-ups and chat creation are plain functions passed
 * in, so each test decides whether and when they answer. The main concern is late answers: an edit
 * or leaving the field must make a pending one count for nothing.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import type { FoundUser } from '#/net/records';
import { createPersonSearch, OwnAccountError } from './personSearch';

/**
 * The tests look up different texts but mostly get this same person, since the look-up is faked.
 */
const ani = { id: 'ani', name: 'Ani' };

/** A lookup that answers when the test says so. */
function manualLookup() {
  const asked: { value: string; answer(user: FoundUser): void }[] = [];
  const lookup = (value: string) =>
    new Promise<FoundUser>((answer) => {
      // Keeps the resolver, so a test can answer requests one by one, well after they were made.
      asked.push({ value, answer });
    });
  return { asked, lookup };
}

// The spaces go and the leading 0 becomes +62, so 0812 3456 789 is looked up as +628123456789.
test('looks up the normalised text and keeps it with the found person', async () => {
  const search = createPersonSearch();
  search.edit('0812 3456 789');
  await search.search(async () => ani);
  expect(search.state.get()).toMatchObject({
    found: { user: ani, value: '+628123456789' },
    busy: false,
  });
});

test('an answer that comes after the next edit is dropped', async () => {
  const search = createPersonSearch();
  const { asked, lookup } = manualLookup();
  search.edit('0812 3456 789');
  const first = search.search(lookup);
  search.edit('0812 3456 780');
  // The edit has to clear `busy` at once, or the second search would be refused as still running.
  expect(search.state.get().busy).toBe(false);
  const second = search.search(lookup);
  // The request counter goes 1 for the edit, 2 for the first search, 3 for the edit and 4 for the
  // second search. This answer carries 2 and is ignored.
  asked[0]!.answer(ani);
  await first;
  expect(search.state.get()).toMatchObject({ busy: true });
  expect(search.state.get().found).toBeUndefined();
  asked[1]!.answer({ id: 'budi', name: 'Budi' });
  await second;
  expect(search.state.get().found).toEqual({
    user: { id: 'budi', name: 'Budi' },
    value: '+628123456780',
  });
});

test.each([
  [new ApiError(404, 'not_found', ''), 'There is no Quelmor account with that number or email.'],
  [new ApiError(429, 'rate_limited', ''), 'Too many searches. Try again later.'],
  [new ApiError(403, 'forbidden', ''), 'Failed. Check your connection.'],
  [new TypeError('offline'), 'Failed. Check your connection.'],
  [new OwnAccountError(), 'That person is already there.'],
])('says why it failed: %s', async (error, text) => {
  const search = createPersonSearch();
  search.edit('@ayu_lestari');
  await search.search(() => Promise.reject(error));
  expect(search.state.get()).toMatchObject({ busy: false, error: text });
  // Typing replaces the whole state, which takes the old error away.
  search.edit('@ayu');
  expect(search.state.get().error).toBeUndefined();
});

test('the found person stays when creating the chat fails', async () => {
  const search = createPersonSearch();
  const opened: string[] = [];
  const open = (id: string) => void opened.push(id);
  search.edit('@ayu_lestari');
  await search.search(async () => ani);
  await search.start(() => Promise.reject(new TypeError()), open);
  expect(search.state.get()).toMatchObject({ found: { user: ani }, busy: false });
  // The second attempt works without a new search because the failure left `found` in place.
  await search.start(async (userId) => `chat-with-${userId}`, open);
  expect(opened).toEqual(['chat-with-ani']);
});

test('a chat that is created after the field has gone does not open', async () => {
  const search = createPersonSearch();
  const opened: string[] = [];
  search.edit('@ayu_lestari');
  await search.search(async () => ani);
  const begun = search.start(
    async () => 'c1',
    (id) => void opened.push(id),
  );
  // The request has its number before `start` first waits, so leaving here outdates it and `open`
  // isn't called.
  search.leave();
  await begun;
  expect(opened).toEqual([]);
});

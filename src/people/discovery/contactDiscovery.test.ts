/*
 * Runs the contact matching against an in-memory store, a fake address book and a fake server
 * call. A sync asks for permission, reads the numbers in pages, sends them in slices, and then
 * stores and publishes the merged answer. The tests check the requests, the returned result, the
 * state and the stored value. Every discovery opened from one setup shares its store and signal,
 * which lets a second one play the restarted app.
 */
import { expect, test, vi } from 'vitest';
import { ApiError } from '#/base/errors';
import type { FoundUser } from '#/net/records';
import { memoryMeta } from '#test/memoryMeta';
import { createContactDiscovery } from './contactDiscovery';

const ani = { id: 'ani', name: 'Ani', username: 'ani_l' };
const budi = { id: 'budi', name: 'Budi' };
/**
 * Each contact is a list of numbers, here with one entry: the contact at 7 has '08120000007'.
 */
const contactsOf = (count: number) =>
  Array.from({ length: count }, (_, at) => [`0812${String(at).padStart(7, '0')}`]);

function setUp(contacts: string[][]) {
  const store = memoryMeta();
  const account = new AbortController();
  // Past the end the slice is empty, as in a book that has been read to its end.
  const book = {
    askPermission: vi.fn(async () => true),
    readNumbers: vi.fn(async ({ offset = 0, limit = 0 }) => contacts.slice(offset, offset + limit)),
  };
  const matchContacts = vi.fn(async (_phones: string[]) => ({ users: [budi] as FoundUser[] }));
  const open = () =>
    createContactDiscovery({ store, book, api: { matchContacts }, signal: account.signal });
  return { store, account, book, matchContacts, open, discovery: open() };
}

test('sends each number once, in slices, and stores the merged answers by name', async () => {
  // The last contact repeats the very first number in international form, adds an entry that is no
  // number, and brings one new number. So 2499 + 1 = 2500 numbers are sent, in slices of 1000,
  // 1000 and 500.
  const { book, matchContacts, discovery, open } = setUp([
    ...contactsOf(2499),
    ['+62 812 0000 000', 'n/a', '0899 000 111'],
  ]);
  // Only the first slice finds both people. The other two answer with Budi again, so a count of 2
  // proves that the answers are merged by person.
  matchContacts.mockResolvedValueOnce({ users: [budi, ani] });
  expect(await discovery.sync()).toEqual({ result: 'ok', count: 2 });
  expect(book.readNumbers).toHaveBeenCalledTimes(6);
  expect(matchContacts.mock.calls.map(([phones]) => phones.length)).toEqual([1000, 1000, 500]);

  const restarted = open();
  await restarted.load();
  expect(restarted.state.get().matched?.users).toEqual([ani, budi]);
  await restarted.clear();
  // The first discovery still holds its result in memory, so this load shows that a deletion in
  // the store replaces it.
  await discovery.load();
  expect(discovery.state.get().matched).toBeUndefined();
});

test('an empty address book stores an empty result without a request', async () => {
  const { matchContacts, discovery } = setUp([]);
  expect(await discovery.sync()).toEqual({ result: 'ok', count: 0 });
  // An empty list means matched without a hit, unlike undefined, which means that there is no
  // result.
  expect(discovery.state.get().matched?.users).toEqual([]);
  expect(matchContacts).not.toHaveBeenCalled();
});

test('a refusal or failure keeps the previous result', async () => {
  const { book, matchContacts, discovery } = setUp(contactsOf(1));
  await discovery.sync();
  // The first sync has to succeed, so that there is a result which the three failing ones could
  // spoil.
  const before = discovery.state.get();
  matchContacts.mockRejectedValueOnce(new ApiError(429, 'rate_limited', ''));
  expect((await discovery.sync()).result).toBe('limit');
  matchContacts.mockRejectedValueOnce(new TypeError('offline'));
  expect((await discovery.sync()).result).toBe('failed');
  book.askPermission.mockResolvedValueOnce(false);
  expect((await discovery.sync()).result).toBe('denied');
  // Compares the whole state, so busy must have gone back to its earlier value too.
  expect(discovery.state.get()).toEqual(before);
});

test.each(['the account ends', 'the user deletes the results'])(
  'nothing more is sent or stored once %s',
  async (event) => {
    // Takes two slices, 1000 and 500, so that a second request would follow if the sync didn't
    // stop in between.
    const { store, account, matchContacts, discovery } = setUp(contactsOf(1500));
    // The event happens while the first request is under way, so its answer arrives too late and
    // must be dropped.
    matchContacts.mockImplementationOnce(async () => {
      if (event === 'the account ends') account.abort();
      else await discovery.clear();
      return { users: [ani] };
    });
    expect((await discovery.sync()).result).toBe('stopped');
    expect(matchContacts).toHaveBeenCalledTimes(1);
    expect(await store.getMeta('contact-match')).toBeNull();
    // There is no matched key, and busy is false again although the sync was cut short.
    expect(discovery.state.get()).toEqual({ busy: false });
  },
);

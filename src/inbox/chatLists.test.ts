/*
 * Checks the pure list rules of the inbox: which chats a filter and a search let through, in which
 * order, which chips are offered and why a list is empty. The tests share five chats, whose names,
 * activity and flags are chosen so that each rule changes the result.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { emptyReason, type Filter, listedChats, offeredFilters, unreadCount } from './chatLists';

const row = (id: string, more: Partial<ChatRow> = {}) =>
  ({ id, name: id, type: 'private', unread: 0, activity: 0, ...more }) as ChatRow;

const CHATS = [
  row('Ani', { activity: 1, pinned: true }),
  row('Budi', { activity: 5, unread: 2 }),
  row('Keluarga', { activity: 9, type: 'group' }),
  row('Kabar', { activity: 9, type: 'channel', unread: 1 }),
  row('Lama', { activity: 7, type: 'group', unread: 4, archived: true }),
];

const ids = (chats: readonly ChatRow[]) => chats.map(({ id }) => id);

// "Ani" leads by its pin despite the lowest activity. "Keluarga" and "Kabar" tie at 9 and keep
// their input order, as sorting is stable. "Lama" is an unread group, yet appears under "archived"
// alone.
test.each<[Filter, string[]]>([
  ['all', ['Ani', 'Keluarga', 'Kabar', 'Budi']],
  ['unread', ['Kabar', 'Budi']],
  ['groups', ['Keluarga']],
  ['channels', ['Kabar']],
  ['archived', ['Lama']],
])('"%s" lists pinned chats first, then the newest', (filter, expected) => {
  expect(ids(listedChats(CHATS, filter, ''))).toEqual(expected);
});

test('finds names by any part, whatever their case, within the filter', () => {
  expect(ids(listedChats(CHATS, 'all', ' LUAR '))).toEqual(['Keluarga']);
  // "Budi" is unread too, but has no "a" in its name.
  expect(ids(listedChats(CHATS, 'unread', 'a'))).toEqual(['Kabar']);
});

test('the open chat stays under "Unread" after it was read', () => {
  const read = CHATS.map((chat) => ({ ...chat, unread: 0 }));
  expect(ids(listedChats(read, 'unread', '', 'Budi'))).toEqual(['Budi']);
});

test('the unread number counts archived chats too', () => {
  // Counts chats, not messages: "Budi", "Kabar" and "Lama" make 3, though their unread numbers add
  // up to 7.
  expect(unreadCount(CHATS)).toBe(3);
});

test('an empty filter keeps its chip while it is selected, except for channels', () => {
  const offered = (selected: Filter) =>
    offeredFilters([row('Ani')], selected).map(({ id }) => id as string);
  expect(offered('archived')).toEqual(['all', 'unread', 'groups', 'archived']);
  expect(offered('channels')).toEqual(['all', 'unread', 'groups']);
  expect(offered('starred')).toContain('starred');
});

test('an empty list says why', () => {
  expect(emptyReason('all', '', 'first')).toBe('loading');
  expect(emptyReason('all', '', 'offline')).toBe('newcomer');
  // A search of blanks counts as none, so the filter is the reason given, even during the first
  // sync.
  expect(emptyReason('groups', ' ', 'first')).toBe('nothingInFilter');
  expect(emptyReason('groups', 'x', 'first')).toBe('noMatch');
});

/*
 * Covers profiles, the creation of direct chats, error kinds and roles, and also the last-seen
 * labels from the presence module. The clock is fixed at noon, so that ages and times of day can
 * be written as constants. The people registry is shared by the tests in this file, so the order
 * of steps in the profile test matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setLocale } from '#/i18n/locale';
import { hueOf } from '#/model/people/hue';
import { registerPeople } from '#/model/people/people';
import { labelRefreshMs, lastSeenLabel, presenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import { directErrorKind, ensureDirect, profileOf, roleIn } from './directChats';

const NOW = new Date(2025, 4, 20, 12, 0).getTime();
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
// The locale is global, so a test that changes it would affect those after it.
afterEach(() => {
  vi.useRealTimers();
  setLocale('en');
});

const direct = {
  id: 'c1',
  type: 'private',
  live: true,
  name: 'Chat name',
  username: '@handle',
  memberIds: ['d1'],
} as ChatRow;

test('a profile is pieced together from the registry and the direct chat', () => {
  // The registry does not know 'd1' yet, so the name is the general one and the hue comes from the
  // id.
  expect(profileOf('d1', [])).toMatchObject({
    name: 'Quelmor user',
    hue: hueOf('d1'),
    isContact: false,
  });
  const photo = { user: 'd1', id: 'p1' };
  const seen = { online: true, blocked: true, muted: true, lastSeenAt: 5 } as const;
  expect(profileOf('d1', [{ ...direct, ...seen, photo, bio: 'b' }])).toMatchObject({
    ...seen,
    photo,
    bio: 'b',
    id: 'd1',
    name: 'Chat name',
    username: 'handle',
    chatId: 'c1',
    isContact: true,
  });
  // From here on, the registry's name and username win over those of the chat.
  registerPeople([{ userId: 'd1', name: 'Ann', username: 'ann' }], 'me');
  expect(profileOf('d1', [direct])).toMatchObject({ name: 'Ann', username: 'ann' });
  // Rows that are removed or not live do not count as a direct chat, so the person is no contact.
  const others = [
    { ...direct, removed: true },
    { ...direct, live: undefined },
  ];
  expect(profileOf('d1', others).isContact).toBe(false);
});

test('two taps make one chat, and a failed creation can be tried again', async () => {
  const create = vi.fn(async () => 'new');
  const pending = new Map<string, Promise<string>>();
  // The second call comes before the first creation has finished, and gets the same promise from
  // `pending`.
  const both = [ensureDirect('d2', [], create, pending), ensureDirect('d2', [], create, pending)];
  expect(await Promise.all(both)).toEqual(['new', 'new']);
  expect(create).toHaveBeenCalledTimes(1);
  expect(await ensureDirect('d1', [direct], create, pending)).toBe('c1');
  // After a failure the entry has to leave `pending`, or the next call would get the old rejection
  // again.
  create.mockRejectedValueOnce(new Error('offline'));
  await expect(ensureDirect('d2', [], create, pending)).rejects.toThrow('offline');
  expect(await ensureDirect('d2', [], create, pending)).toBe('new');
});

// Without a status, as when offline, the kind is 'failed', the same as for a server error.
test.each([
  [{ status: 404 }, 'notFound'],
  [{ status: 429 }, 'tooMany'],
  [{ status: 403 }, 'refused'],
  [{ status: 500 }, 'failed'],
  [new TypeError('offline'), 'failed'],
  [undefined, 'failed'],
])('the failure %j is of kind %s', (error, kind) => {
  expect(directErrorKind(error)).toBe(kind);
});

test('roles are read from the chat', () => {
  // 'me' is in both fields, and ownership comes first.
  const chat = { ...direct, owner: 'me', admins: ['me', 'd1'] };
  expect(['me', 'd1', 'd2'].map((id) => roleIn(chat, id))).toEqual(['owner', 'admin', 'member']);
});

const MINUTE = 60_000;
// A time in the future counts as just now. From 60 minutes on, the label gives a time of day: 15
// hours before noon is 21:00 on the day before.
test.each([
  [-5 * MINUTE, 'last seen just now'],
  [59_000, 'last seen just now'],
  [MINUTE, 'last seen 1 minute ago'],
  [59 * MINUTE, 'last seen 59 minutes ago'],
  [60 * MINUTE, 'last seen today at 11:00'],
  [15 * 60 * MINUTE, 'last seen Yesterday at 21:00'],
  [72 * 60 * MINUTE, 'last seen May 17 at 12:00'],
])('%s ms ago reads %s', (ago, label) => {
  expect(lastSeenLabel(NOW - ago)).toBe(label);
});

test('Indonesian writes the day in lower case inside the sentence', () => {
  const day = () => lastSeenLabel(NOW - 15 * 60 * MINUTE);
  expect(day()).toContain('Yesterday');
  setLocale('id');
  expect(day()).toBe(day().toLowerCase());
  expect(presenceLabel({ lastSeen: 'Text' })).toBe('Text');
});

// The wait lasts until the label's next change, plus 50 ms. At 90 seconds the next full minute is
// 30 seconds away; at 130 minutes the next full hour is 50 minutes away.
test.each([
  [90_000, 30_050],
  [0, 60_050],
  [-1000, 60_050],
  [130 * MINUTE, 50 * MINUTE + 50],
])('a label of %s ms ago is refreshed in %s ms', (ago, wait) => {
  expect(labelRefreshMs(NOW - ago)).toBe(wait);
});

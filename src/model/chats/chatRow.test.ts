/*
 * Converts sample conversations with `toChat` and compares the fields that matter in each case.
 * The clock stands still at `NOW` during the tests, because the time shown in the list depends on
 * the current day. The last test passes an earlier row back in, to check what is carried over and
 * when the same objects are reused.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hueOf } from '#/model/people/hue';
import type { ConversationMember } from '#/model/records';
import { chat, member, message, NOW } from '#test/sampleRecords';
import { toChat } from './chatRow';
import { isOffList } from './chatRules';

beforeEach(() => void vi.useFakeTimers({ now: NOW }));

afterEach(() => void vi.useRealTimers());

test('a new direct chat without messages', () => {
  // The name consists of a space and a zero-width space. It counts as blank, so the row gets the
  // general name.
  const peer = member('u1', { name: ' \u200b', username: 'ann', avatar: 'p1', online: true });
  // Without a last message, `activity` falls back to the creation time and `listTime` stays empty.
  const direct = chat({ kind: 'direct', title: '', lastSeq: 0, members: [member('u0'), peer] });
  const shown = toChat(direct, 'u0');
  expect(shown).toMatchObject({
    name: 'Quelmor user',
    type: 'private',
    username: '@ann',
    photo: { user: 'u1', id: 'p1' },
    online: true,
    empty: true,
    listTime: '',
    activity: new Date(2025, 4, 1).getTime(),
    memberIds: ['u1'],
    messages: [],
    live: true,
    loadedSeq: 0,
    retention: null,
    deviceOnly: false,
  });
  expect(isOffList(shown)).toBe(true);
  // Pinning brings an empty direct chat back to the list.
  expect(isOffList({ ...shown, pinned: true })).toBe(false);
  // With the user as the sole member there is no peer, and the conversion must still succeed.
  expect(toChat({ ...direct, members: [member('u0')] }, 'u0')).toMatchObject({ memberIds: [] });
});

test('rows of groups, channels and spaces name their owner and admins', () => {
  // The owner counts as an admin too. The user's own id turns into 'me', and the order of the
  // members is kept.
  const members = [member('u1', { role: 'owner' }), member('u0', { role: 'admin' }), member('u2')];
  const group = toChat(chat({ members, last: message() }), 'u0');
  expect(group).toMatchObject({
    owner: 'u1',
    admins: ['u1', 'me'],
    members: '3 members',
    selfName: 'Name u0',
    listTime: '09:05',
    reads: [
      { id: 'u1', seq: 0 },
      { id: 'u2', seq: 0 },
    ],
  });
  // Whoever runs the channel gets a count, with 0 for a missing one. A plain member gets no count
  // and the general label.
  const news = (role: 'owner' | 'member') =>
    toChat(chat({ kind: 'channel', members: [member('u0', { role })] }), 'u0');
  expect(news('owner')).toMatchObject({ subscribers: 0, members: '0 subscribers' });
  expect(news('member')).toMatchObject({ subscribers: undefined, members: 'Channel' });
  // An editor is not an admin of a space, and the last message is left out of its row.
  const editors = [member('u0', { role: 'editor' }), member('u1', { role: 'owner' })];
  const space = toChat(
    chat({ kind: 'space', spaceType: 'notes', role: 'editor', members: editors, last: message() }),
    'u0',
  );
  expect(space).toMatchObject({ admins: ['u1'], spaceType: 'notes', role: 'editor', messages: [] });
});

test('the settings of a chat are copied to its row', () => {
  const flags = { e2ee: true, muted: true, pinned: true, archived: true, hidden: true };
  const marks = { ...flags, frozen: true, scheduleFailed: true, scheduled: 2, unread: 3 };
  const shared = { protect: { own: true, effective: true }, historyShare: true };
  // The three periods differ so that a mix-up would show. Storage differs as well: `deviceOnly`
  // follows the effective value, `storageOverride` the chat's own choice.
  const settings = {
    retention: 60,
    ownRetention: 120,
    effective: { retention: 180, storage: 'device' },
    storage: 'server',
  } as const;
  const set = { ...marks, ...shared, settings, othersOnDevice: true, pinnedId: 'm3' };
  expect(toChat(chat({ ...set, about: 'a', avatar: 'p1' }), 'u0')).toMatchObject({
    ...marks,
    ...shared,
    retention: 60,
    ownRetention: 120,
    effRetention: 180,
    deviceOnly: true,
    storageOverride: 'server',
    othersOnDevice: true,
    pinnedMessageId: 'm3',
    bio: 'a',
    photo: { user: 'c1', id: 'p1', chat: true },
    readSeq: 0,
    hue: hueOf('c1'),
  });
});

test('a person who is away shows when they were last online', () => {
  const lastSeen = NOW.toISOString();
  const direct = (more: Partial<ConversationMember>) =>
    toChat(chat({ kind: 'direct', members: [member('u0'), member('u1', more)] }), 'u0');
  expect(direct({ lastSeen, blocked: true, bio: 'b' })).toMatchObject({
    lastSeenAt: NOW.getTime(),
    blocked: true,
    bio: 'b',
    hue: hueOf('u1'),
  });
  // Somebody who is online has no last-seen time, even if the server sends one.
  expect(direct({ lastSeen, online: true }).lastSeenAt).toBeUndefined();
});

test('known messages are kept, with their read status updated', () => {
  const before = chat({ last: message({ senderId: 'u0' }) });
  const first = { ...toChat(before, 'u0'), typing: 'Ann', hasOlder: true };
  const again = toChat(before, 'u0', first);
  expect(again).toMatchObject({ typing: 'Ann', hasOlder: true });
  // `toBe` is intended: unchanged messages must stay the same array, not an equal copy.
  expect(again.messages).toBe(first.messages);
  const readBy = { ...before, members: [member('u0'), member('u1', { lastReadSeq: 7 })] };
  expect(toChat(readBy, 'u0', first).messages[0]?.status).toBe('read');
  // A failed message keeps its status and its identity, whatever the others have read.
  const unsent = { ...first, messages: [{ ...first.messages[0]!, status: 'failed' as const }] };
  expect(toChat(readBy, 'u0', unsent).messages[0]).toBe(unsent.messages[0]);
  // A last message that is gone here is removed from the known ones, and it does not start a new
  // row either.
  const gone = { ...before, last: message({ goneHere: true }) };
  expect(toChat(gone, 'u0', first).messages).toEqual([]);
  expect(toChat(gone, 'u0').messages).toEqual([]);
});

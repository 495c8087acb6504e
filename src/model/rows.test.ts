/*
 * Checks the path from server records to what screens show: `toMessage` builds message rows,
 * `toChat` builds chat rows and reuses earlier ones, and the rules, previews and day labels read
 * the result. The builders below return complete records, and each test overrides just the fields
 * it is about. The viewer is `u0` throughout, and `u1` is the usual other person. The clock is
 * faked for each test, while the registry of people and the file keys are shared by the whole
 * file.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fileKeyOf } from '#/crypto/fileKeys';
import { toChat } from './chats/chatRow';
import { canDeleteForEveryone, historyElsewhere, isOffList } from './chats/chatRules';
import { dayLabel } from './messages/dayLabels';
import { toMessage } from './messages/messageRow';
import { authorOf, previewOf } from './messages/previewOf';
import { hueOf } from './people/hue';
import { PEOPLE, registerPeople } from './people/people';
import type { Conversation, ConversationMember, KeptMessage, MessageRow } from './records';

/**
 * Months count from 0, so this is noon on 20 May. Dates here are built in local time, which keeps
 * labels such as `09:05` the same in any time zone.
 */
const NOW = new Date(2025, 4, 20, 12, 0);
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

const member = (userId: string, more: Partial<ConversationMember> = {}): ConversationMember => ({
  userId,
  name: `Name ${userId}`,
  role: 'member',
  lastReadSeq: 0,
  ...more,
});

/**
 * There is no `last` message by default, so the row starts without messages although `lastSeq` is
 * 1. A test that needs a message row passes `last`.
 */
const chat = (more: Partial<Conversation> = {}): Conversation => ({
  id: 'c1',
  kind: 'group',
  title: 'Team',
  createdAt: new Date(2025, 4, 1).toISOString(),
  lastSeq: 1,
  unread: 0,
  rev: 1,
  members: [member('u0'), member('u1')],
  ...more,
});

/**
 * The sequence number 7 is what the read marks further down are measured against.
 */
const message = (more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: 'm1',
  conversationId: 'c1',
  senderId: 'u1',
  kind: 'text',
  body: 'hi',
  createdAt: new Date(2025, 4, 20, 9, 5).toISOString(),
  seq: 7,
  ...more,
});

/**
 * Without a conversation there is no chat kind or member list to consult, so tests of ticks,
 * channels and group wording must pass one.
 */
const row = (more: Partial<KeptMessage>, conversation?: Conversation) =>
  toMessage(message(more), 'u0', conversation);

test('a plain message carries only what it has', () => {
  const marks = { edited: true, forwarded: true, onlyHere: true, replyTo: 'm0' };
  // `toEqual` fails on any extra field with a defined value, so this also proves that `deleted:
  // false` leaves no mark. The viewer's own id among the reactions turns into `me`.
  expect(row({ ...marks, reactions: { x: ['u1', 'u0'] }, deleted: false })).toEqual({
    id: 'm1',
    from: 'u1',
    kind: 'text',
    text: 'hi',
    day: 'Today',
    time: '09:05',
    seq: 7,
    replyTo: 'm0',
    edited: true,
    forwarded: true,
    onlyHere: true,
    reactions: { x: ['u1', 'me'] },
  });
  // The body of a space operation must not reach the text of the row; `op` is what lists use to
  // leave it out.
  expect(row({ kind: 'op', body: '{}' })).toEqual({
    id: 'm1',
    from: 'u1',
    kind: 'text',
    text: '',
    op: true,
    day: 'Today',
    time: '09:05',
    seq: 7,
  });
});

/**
 * The size of 2048 bytes is what shows as `2.0 KB` in the table below.
 */
const media = (name: string, mime: string) => ({ id: 'f1', name, mime, size: 2048 });

// Each pair gives the changed fields of a message and the part of the row that must follow. The
// kind comes from more than the server's: an mp4 sent as a file becomes a video, while an svg
// stays a file. A sticker body counts as a sticker only without media, and under an image it is
// plain caption text. The voice message has its 42 seconds in the file name, and the direction
// override is removed from a shown file name.
test.each<[Partial<KeptMessage>, Partial<MessageRow>]>([
  [
    { kind: 'image', media: media('a.png', 'image/png'), body: 'cap' },
    { kind: 'image', text: 'cap' },
  ],
  [
    { kind: 'file', media: media('a.svg', 'image/svg+xml') },
    { kind: 'file', fileSize: '2.0 KB' },
  ],
  [{ kind: 'file', media: media('a.mp4', 'video/mp4') }, { kind: 'video' }],
  [{ kind: 'text', media: media('a.png', 'image/png') }, { kind: 'text' }],
  [
    { kind: 'image', media: media('a.png', 'image/png'), body: '\u0001qm-sticker:{"s":"ok"}' },
    { kind: 'image', text: '\u0001qm-sticker:{"s":"ok"}' },
  ],
  [
    { kind: 'file', media: media('voice-42.m4a', 'audio/mp4') },
    { kind: 'audio', duration: '0:42', at: new Date(2025, 4, 20, 9, 5).getTime() },
  ],
  [
    { kind: 'file', media: media('cod\u202egpj.exe', 'image/heic') },
    { kind: 'file', fileName: 'codgpj.exe' },
  ],
  [
    { body: '\u0001qm-sticker:{"s":"ok"}' },
    { kind: 'sticker', sticker: { id: 'ok' }, text: '\u0001qm-sticker:{"s":"ok"}' },
  ],
  [{ body: '\u0001qm-poll:{}' }, { kind: 'text', text: 'This special message cannot be shown.' }],
  [
    { body: 'https://a.id\n\u0001qm-lp:{"u":"https://a.id/","t":"T"}' },
    { text: 'https://a.id', linkPreview: { href: 'https://a.id/', host: 'a.id', title: 'T' } },
  ],
  [
    { enc: true, body: '' },
    { locked: true, text: expect.stringContaining('cannot be opened') },
  ],
  [
    { enc: true, sealedErr: 'key_changed' },
    { locked: true, keyChanged: true },
  ],
  [{ enc: true, sealedErr: 'unsealed' }, { text: expect.stringContaining('without end-to-end') }],
  [
    { enc: true, secure: true },
    { secure: true, locked: undefined, text: 'hi' },
  ],
  [
    { forwarded: true, deleted: true },
    { forwarded: undefined, deleted: true },
  ],
])('the message %j shows as %j', (given, shown) => {
  expect(row(given)).toMatchObject(shown);
});

/**
 * The body of an opened encrypted file: the marker followed by JSON. Its name, type and size
 * differ from those of the outer media record, so the test can tell which of the two a row used.
 */
const payload = (id: string) =>
  `\u0001qm-file:${JSON.stringify({ id, key: 'k', name: 'b.heic', mime: 'image/heic', size: 10, caption: 'c' })}`;

test('an encrypted file shows what was sealed with it, and its key is kept for opening it', () => {
  const sealed = { enc: true, secure: true, media: media('x', 'application/octet-stream') };
  expect(row({ ...sealed, body: payload('f1') })).toMatchObject({
    kind: 'file',
    text: 'c',
    fileName: 'b.heic',
    fileSize: '10 B',
    mediaId: 'f1',
  });
  // Building the row has a side effect: it stores the key under the media id, where opening the
  // file later finds it.
  expect(fileKeyOf('f1')).toEqual({ key: 'k', mime: 'image/heic' });
  // The id inside the sealed payload must equal the id of the attached media. Here `other` meets
  // `f1`, so the row shows an error text and no key is stored.
  expect(row({ ...sealed, body: payload('other') }).text).toBe('File cannot be opened');
  expect(fileKeyOf('other')).toBeUndefined();
});

// The message has number 7, and the ranges include both ends. Reading up to 9 with 5 to 7 unseen
// therefore leaves it unread, while gaps of 1 to 6 and 8 to 9 leave it read. Every other member
// must have read it, so `u2` at 0 holds the tick back, and so does a recipient who could not open
// it. With nobody else in the chat it stays `sent`.
test.each<[ConversationMember[], Partial<KeptMessage>, string]>([
  [[member('u1', { lastReadSeq: 7 })], {}, 'read'],
  [[member('u1', { lastReadSeq: 6 })], {}, 'sent'],
  [[member('u1', { lastReadSeq: 9, unseen: [[5, 7]] })], {}, 'sent'],
  [
    [
      member('u1', {
        lastReadSeq: 9,
        unseen: [
          [1, 6],
          [8, 9],
        ],
      }),
    ],
    {},
    'read',
  ],
  [[member('u1', { lastReadSeq: 9 }), member('u2')], {}, 'sent'],
  [[member('u1', { lastReadSeq: 9 })], { unopened: ['u1'] }, 'sent'],
  [[], {}, 'sent'],
])('read marks %j give the tick %s %s', (others, more, status) => {
  const own = row({ senderId: 'u0', ...more }, chat({ members: [member('u0'), ...others] }));
  expect(own.status).toBe(status);
  expect(own.unopened).toBe(more.unopened ? true : undefined);
});

// Such a post has the id of the channel as its sender. The owner sees it as `me` with a tick, a
// plain member sees the channel as sender, and a system notice stays with the channel even for the
// owner.
test('a post in the name of a channel is own to those who may post', () => {
  const channel = (role: 'owner' | 'member') =>
    chat({ kind: 'channel', members: [member('u1', { role: 'owner' }), member('u0', { role })] });
  expect(row({ senderId: 'c1' }, channel('owner'))).toMatchObject({ from: 'me', status: 'sent' });
  expect(row({ senderId: 'c1' }, channel('member')).from).toBe('c1');
  expect(row({ senderId: 'c1', kind: 'system', body: 'about' }, channel('owner')).from).toBe('c1');
});

/**
 * Builds the JSON list that notices carry. Its names, such as `Nx`, differ from the registered
 * `Name u1`, so a result shows which source the name came from.
 */
const people = (...ids: string[]) => JSON.stringify(ids.map((id) => ({ id, name: `N${id}` })));
const channel = chat({ kind: 'channel', title: 'News' });

// Rows without a conversation get the wording for neither a group nor a channel, which is why
// `e2ee:on` appears twice. `retention:` has empty data and counts as off, but `retention` without
// a colon is no known code. Lists that are empty, broken or hold null fall back to the generic
// sentence, as does a code that happens to be the name of a built-in object property.
test.each<[string, string, Conversation?]>([
  ['photo:set', 'Name u1 changed the group photo.'],
  ['photo:removed', 'News removed the channel photo.', channel],
  ['title:a: b', 'Name u1 renamed the group to \u201ca: b\u201d.'],
  ['retention:86400', 'Name u1 set messages to delete automatically after 24 hours.'],
  ['retention:90', 'Name u1 set messages to delete automatically after 90 seconds.'],
  ['retention:', 'Name u1 turned off auto-delete.'],
  ['retention', 'This conversation was updated.'],
  ['protect:on', 'Name u1 turned on Protect content for this chat.'],
  ['history_share:on', 'Name u1 allowed new members to be given the group history.'],
  ['history_share:off', 'Name u1 no longer allows new members to be given the group history.'],
  ['e2ee:on', expect.stringContaining('on your two devices')],
  ['e2ee:on', expect.stringContaining("on its members' devices"), chat()],
  [`added:${people('u0')}`, 'Name u1 added you.'],
  [`removed:${people('x', 'u0')}`, 'Name u1 removed Nx and you.'],
  [`left:${people('a', 'b', 'c')}`, 'Na, Nb and Nc left the group.'],
  [`left:${people('a', 'b', 'c', 'd', 'e')}`, 'Na, Nb, Nc and 2 others left the group.'],
  ['left:[{"id":"a","name":"\\u200b"}]', 'Quelmor user left the group.'],
  [`history_shared:12:${people('u1')}`, 'Name u1 shared 12 earlier messages with Name u1.'],
  ['history_shared:12', 'This conversation was updated.'],
  ['added:[]', 'This conversation was updated.'],
  ['added:[null]', 'This conversation was updated.'],
  ['added:{', 'This conversation was updated.'],
  ['constructor:on', 'This conversation was updated.'],
])('the notice %s reads: %s', (body, text, conversation) => {
  // Makes `u1` known, so the registered name is used both for the sender and for the `u1` listed
  // in `history_shared`, in place of `Nu1`.
  registerPeople([member('u1')], 'u0');
  expect(row({ kind: 'system', body }, conversation)).toMatchObject({ kind: 'system', text });
});

// With no last message, the activity time comes from the creation date and the list shows no time.
// The peer's name consists of invisible characters and gives way to the fallback name.
test('a new direct chat without messages', () => {
  const peer = member('u1', { name: ' \u200b', username: 'ann', avatar: 'p1', online: true });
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
  // An empty direct chat is kept off the list, unless it is pinned.
  expect(isOffList(shown)).toBe(true);
  expect(isOffList({ ...shown, pinned: true })).toBe(false);
  // A direct chat whose peer is missing from the members must still give a row.
  expect(toChat({ ...direct, members: [member('u0')] }, 'u0')).toMatchObject({ memberIds: [] });
});

test('groups, channels and spaces tell who runs them', () => {
  const members = [member('u1', { role: 'owner' }), member('u0', { role: 'admin' }), member('u2')];
  const group = toChat(chat({ members, last: message() }), 'u0');
  // The owner is also among the admins, and the viewer appears there as `me`. The viewer is
  // counted in `3 members` but has no entry in `reads`.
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
  const news = (role: 'owner' | 'member') =>
    toChat(chat({ kind: 'channel', members: [member('u0', { role })] }), 'u0');
  // The owner gets a number even when the server sent none, here 0. An ordinary member gets no
  // number, only the word for the kind of chat.
  expect(news('owner')).toMatchObject({ subscribers: 0, members: '0 subscribers' });
  expect(news('member')).toMatchObject({ subscribers: undefined, members: 'Channel' });
  const editors = [member('u0', { role: 'editor' }), member('u1', { role: 'owner' })];
  const space = toChat(
    chat({ kind: 'space', spaceType: 'notes', role: 'editor', members: editors, last: message() }),
    'u0',
  );
  // An editor is not listed as an admin, and the last message of a space is not turned into a
  // message row.
  expect(space).toMatchObject({ admins: ['u1'], spaceType: 'notes', role: 'editor', messages: [] });
});

test('what a chat is set to reaches its row', () => {
  const flags = { e2ee: true, muted: true, pinned: true, archived: true, hidden: true };
  const marks = { ...flags, frozen: true, scheduleFailed: true, scheduled: 2, unread: 3 };
  const shared = { protect: { own: true, effective: true }, historyShare: true };
  // The three retention values differ so that a mix-up between them fails. The storage values
  // differ too: `deviceOnly` follows what is in force, and `storageOverride` follows the choice
  // made for this chat.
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
  // The server's ISO text becomes milliseconds. A direct chat takes its colour from the peer's id,
  // unlike the group above, which uses the chat's own id.
  expect(direct({ lastSeen, blocked: true, bio: 'b' })).toMatchObject({
    lastSeenAt: NOW.getTime(),
    blocked: true,
    bio: 'b',
    hue: hueOf('u1'),
  });
  // Somebody who is online now has no last-seen time, even if the server sends one.
  expect(direct({ lastSeen, online: true }).lastSeenAt).toBeUndefined();
});

test('known rows stay, with their ticks brought up to date', () => {
  const before = chat({ last: message({ senderId: 'u0' }) });
  // `typing` and `hasOlder` are not part of the server's record, so they survive an update only if
  // `toChat` copies them from the earlier row.
  const first = { ...toChat(before, 'u0'), typing: 'Ann', hasOlder: true };
  const again = toChat(before, 'u0', first);
  expect(again).toMatchObject({ typing: 'Ann', hasOlder: true });
  // `toBe` compares identity: when no message changed, the same array must come back, or screens
  // would render it again for nothing.
  expect(again.messages).toBe(first.messages);
  // The peer has now read up to 7, the number of the message, so its tick changes to read.
  const readBy = { ...before, members: [member('u0'), member('u1', { lastReadSeq: 7 })] };
  expect(toChat(readBy, 'u0', first).messages[0]?.status).toBe('read');
  // A failed row must stay the very same object, although the peer's read mark reaches its number.
  const unsent = { ...first, messages: [{ ...first.messages[0]!, status: 'failed' as const }] };
  expect(toChat(readBy, 'u0', unsent).messages[0]).toBe(unsent.messages[0]);
  // A last message removed on this device must disappear from the earlier rows, and must not be
  // added when there are none.
  const gone = { ...before, last: message({ goneHere: true }) };
  expect(toChat(gone, 'u0', first).messages).toEqual([]);
  expect(toChat(gone, 'u0').messages).toEqual([]);
});

test('only what the server took can be deleted for everyone', () => {
  const live = toChat(chat({ last: message({ senderId: 'u0' }) }), 'u0');
  const [own] = live.messages as [MessageRow];
  expect(canDeleteForEveryone(live, own)).toBe(true);
  expect(canDeleteForEveryone({ ...live, removed: true }, own)).toBe(false);
  // Each change breaks one condition on an otherwise deletable message, so no condition can hide
  // behind another.
  for (const change of [
    { status: 'failed' },
    { seq: undefined },
    { from: 'u1' },
    { deleted: true },
  ]) {
    expect(canDeleteForEveryone(live, { ...own, ...change } as MessageRow)).toBe(false);
  }
});

// The row has no messages because `chat()` has no last one. A `loadedSeq` of 0 means that no page
// of the history was read yet, so nothing can be concluded, and an empty chat has nothing to lie
// elsewhere.
test('history that lies on another device is told apart from an empty chat', () => {
  const away = { ...toChat(chat(), 'u0'), deviceOnly: true, loadedSeq: 1 };
  expect(historyElsewhere(away)).toBe(true);
  expect(historyElsewhere({ ...away, loadedSeq: 0 })).toBe(false);
  expect(historyElsewhere({ ...away, empty: true })).toBe(false);
});

// Calendar days count, not elapsed hours: 23:59 is yesterday although it lies two minutes before
// the given time of 00:01. The day after gets a plain date.
test.each([
  [new Date(2025, 4, 19, 23, 59), 'Yesterday'],
  [new Date(2025, 4, 20, 0, 1), 'Today'],
  [new Date(2025, 4, 21), 'May 21'],
  [new Date(2025, 4, 18), 'May 18'],
])('%s is called %s', (date, label) => {
  expect(dayLabel(date, new Date(2025, 4, 20, 0, 1))).toBe(label);
});

// Formatting marks are removed from message text, but the underscores of a file name stay. A
// caption follows the word for a photo, while the one for a video is left out.
test.each<[Partial<MessageRow> | undefined, string]>([
  [undefined, ''],
  [{ deleted: true, text: 'x' }, 'This message was deleted'],
  [{ text: '**a** `b`' }, 'a b'],
  [{ kind: 'image', text: '_c_' }, 'Photo \u00b7 c'],
  [{ kind: 'video', text: 'c' }, 'Video'],
  [{ kind: 'audio', duration: '0:42' }, 'Voice message \u00b7 0:42'],
  [{ kind: 'file', fileName: 'a_b_.pdf' }, 'a_b_.pdf'],
  [{ kind: 'poll' }, '\u{1f4ca} Poll: '],
])('%j is previewed as %j', (given, text) => {
  // The `&&` passes undefined through as it is, so the first case really tests a missing message
  // and not a default row.
  expect(previewOf(given && { ...row({}), ...given })).toBe(text);
});

test('a stranger in a direct chat is called by the name of the chat', () => {
  const direct = toChat(chat({ kind: 'direct' }), 'u0');
  // Guards the premise: if another test registered `u9`, the name would come from the registry and
  // the fallback would go untested.
  expect(PEOPLE.has('u9')).toBe(false);
  expect(authorOf({ ...row({}), from: 'u9' }, { ...direct, name: 'Ann' })).toBe('Ann');
  expect(authorOf(row({}), direct)).toBe('Name u1');
});

/*
 * Feeds sample server messages through `row` and compares the finished screen rows, mostly as
 * tables of a given message and the fields expected from it. The cases follow the conversion in
 * order: flags and times, kind and text, encrypted files, long texts, read ticks, ownership and
 * system notices. The signed-in user is u0, and the sample message comes from u1 with seq 7 unless
 * a case overrides that. Opened file keys and registered names live in module state outside the
 * rows, so the tests for those also touch that state.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fileKeyOf } from '#/crypto/fileKeys';
import { registerPeople } from '#/model/people/people';
import type { Conversation, ConversationMember, KeptMessage, MessageRow } from '#/model/records';
import { chat, member, NOW, row } from '#test/sampleRecords';

// Day labels depend on the current date: the sample of 20 May 2025 is expected as "Today", which
// holds only while the clock stands at NOW.
beforeEach(() => void vi.useFakeTimers({ now: NOW }));

afterEach(() => void vi.useRealTimers());

test('a plain message carries only what it has', () => {
  const marks = { edited: true, forwarded: true, onlyHere: true, replyTo: 'm0' };
  // `toEqual` ignores fields that are undefined but not ones that are false, so this also proves
  // that `deleted: false` leaves no flag behind. Of the two reacting users only u0 turns into
  // "me".
  expect(row({ ...marks, reactions: { x: ['u1', 'u0'] }, deleted: false })).toEqual({
    id: 'm1',
    from: 'u1',
    kind: 'text',
    text: 'hi',
    at: new Date(2025, 4, 20, 9, 5).getTime(),
    day: 'Today',
    time: '09:05',
    seq: 7,
    replyTo: 'm0',
    edited: true,
    forwarded: true,
    onlyHere: true,
    reactions: { x: ['u1', 'me'] },
  });
  // An op message returns early with an empty text, before its body is looked at, and so has no
  // `at` either.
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
 * The id f1 matters to the encrypted cases, where a payload must name the same file; 2048 bytes
 * are what shows as "2.0 KB".
 */
const media = (name: string, mime: string) => ({ id: 'f1', name, mime, size: 2048 });

// The shown kind follows from the file's name and type more than from the kind that was sent: an
// mp4 sent as a file becomes a video, and voice-42.m4a becomes audio of 42 seconds, "0:42". SVG
// and HEIC are no picture types here and stay files. A sticker body counts as a sticker only
// without media; beside a picture it is plain caption text. The override character U+202E is taken
// out of file names, since it can make an .exe name read backwards as .jpg.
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
  // `toMatchObject` compares just the listed fields, so each case names only what it is about.
  expect(row(given)).toMatchObject(shown);
});

const payload = (id: string) =>
  `\u0001qm-file:${JSON.stringify({ id, key: 'k', name: 'b.heic', mime: 'image/heic', size: 10, caption: 'c' })}`;

test('an encrypted file shows the details from its payload, and its key is remembered', () => {
  // The attached name and type are deliberately useless, so the expected values can only come from
  // the payload.
  const sealed = { enc: true, secure: true, media: media('x', 'application/octet-stream') };
  expect(row({ ...sealed, body: payload('f1') })).toMatchObject({
    kind: 'file',
    text: 'c',
    fileName: 'b.heic',
    fileSize: '10 B',
    mediaId: 'f1',
  });
  expect(fileKeyOf('f1')).toEqual({ key: 'k', mime: 'image/heic' });
  // The payload names "other" while the attached file is f1. The ids differ, so the file is
  // dropped before its key is remembered, and the marker at the start of the body selects the
  // placeholder text.
  expect(row({ ...sealed, body: payload('other') }).text).toBe('File cannot be opened');
  expect(fileKeyOf('other')).toBeUndefined();
});

// None of the three bodies yields a payload that matches the attached file, so the row must act as
// if nothing had been attached, although the message claims to be an image.
test.each([
  ['a text', { secure: true, body: 'hi' }],
  ['another file', { secure: true, body: payload('other') }],
  ['a locked message', { body: '' }],
])('a picture or voice note that the server attaches to %s is not shown', (_, sealed) => {
  for (const file of [media('a.png', 'image/png'), media('voice-42.m4a', 'audio/mp4')]) {
    const shown = row({ ...sealed, enc: true, kind: 'image', media: file });
    expect(shown.kind).toBe('text');
    // The chain yields the first of the three fields that has a value, so it is undefined only
    // when all three are missing.
    expect(shown.mediaId ?? shown.fileName ?? shown.duration).toBeUndefined();
  }
});

test('of an opened text that is far too long, only the start is shown', () => {
  const opened = { enc: true, secure: true };
  // Each emoji takes two UTF-16 units. The link and the space are 13 characters, so the 4000 that
  // remain end after 3987 whole emoji.
  const text = `https://a.id ${'😀'.repeat(32_000)}`;
  const preview = '\n\u0001qm-lp:{"u":"https://a.id/","t":"T"}';
  const shown = row({ ...opened, body: text + preview });
  // Spreading a string splits it by code points; cutting by `length` instead could leave half an
  // emoji at the end.
  expect([...shown.text]).toEqual([...text].slice(0, 4000));
  // The preview sits behind the long text, so it survives only because it is split off before the
  // text is cut.
  expect(shown.linkPreview?.title).toBe('T');
  // A file's caption is cut in the same way, and a payload without name and type still shows as a
  // file.
  const file = JSON.stringify({ id: 'f1', key: 'k', size: 10, caption: text });
  const sealedFile = { ...opened, media: media('x', 'x'), body: `\u0001qm-file:${file}` };
  expect(row(sealedFile)).toMatchObject({ kind: 'file', text: shown.text });
});

// The message has seq 7. A mark of 7 or more counts as read unless a skipped range covers 7: [5,
// 7] does, while [1, 6] and [8, 9] leave it out. One person who lags behind keeps the tick at
// "sent", as do an entry in `unopened` and a chat with nobody else in it.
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
  // u0 is among the members too, but the sender's own mark is left out of the tick.
  const own = row({ senderId: 'u0', ...more }, chat({ members: [member('u0'), ...others] }));
  expect(own.status).toBe(status);
  expect(own.unopened).toBe(more.unopened ? true : undefined);
});

// The sender id of such a post is the id of the channel itself, so ownership is decided by the
// role of u0.
test('a channel post counts as own for everyone who may post there', () => {
  const channel = (role: 'owner' | 'member') =>
    chat({ kind: 'channel', members: [member('u1', { role: 'owner' }), member('u0', { role })] });
  expect(row({ senderId: 'c1' }, channel('owner'))).toMatchObject({ from: 'me', status: 'sent' });
  expect(row({ senderId: 'c1' }, channel('member')).from).toBe('c1');
  // A system notice in the channel's name stays foreign even to an owner.
  expect(row({ senderId: 'c1', kind: 'system', body: 'about' }, channel('owner')).from).toBe('c1');
});

/**
 * These names differ from the registered "Name u1" form, so the expected text shows which source
 * was used: u1 reads "Name u1", not "Nu1".
 */
const people = (...ids: string[]) => JSON.stringify(ids.map((id) => ({ id, name: `N${id}` })));

const channel = chat({ kind: 'channel', title: 'News' });

// Only the first colon separates the action from its value, which is why the title "a: b" stays
// whole. 86400 seconds read as 24 hours, while 90 stay seconds. Beyond three names the rest are
// counted, so five people give "2 others". Bad JSON, empty lists and missing parts end in the
// general notice; "constructor" is there because plain objects inherit a property of that name,
// which must not pass for an action.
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
  registerPeople([member('u1')], 'u0');
  expect(row({ kind: 'system', body }, conversation)).toMatchObject({ kind: 'system', text });
});

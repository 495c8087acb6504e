/*
 * Checks the three decisions behind a forward: what is sent, which chats can receive it and which
 * MIME type a file gets. An undefined plan means that the message can't be forwarded.
 */
import { expect, test } from 'vitest';
import { withPreview } from '#/model/bodies/linkPreview';
import type { ChatRow, MessageRow } from '#/model/records';
import { forwardPlan, forwardTargets, forwardType } from './forwarding';

const message = (more: Partial<MessageRow>) =>
  ({ kind: 'text', text: 'hi', ...more }) as MessageRow;

const LINK = { href: 'https://a.id/', host: 'a.id', title: 'A page' };

// Blank text becomes an empty caption for media but leaves a text message with no plan. Audio has
// none here because it lacks a media id, while a poll is refused by its kind. The sticker takes
// the default branch, which keeps its encoded body.
test.each<[Partial<MessageRow>, unknown]>([
  [{}, { kind: 'text', text: 'hi' }],
  [
    { kind: 'sticker', text: '\u0001qm-sticker:{}' },
    { kind: 'text', text: '\u0001qm-sticker:{}' },
  ],
  [
    { kind: 'image', mediaId: 'f', text: ' ' },
    { kind: 'media', mediaId: 'f', name: '', caption: '' },
  ],
  [
    { text: LINK.href, linkPreview: LINK },
    { kind: 'text', text: withPreview(LINK.href, LINK) },
  ],
  [{ kind: 'audio' }, undefined],
  [{ text: ' \n' }, undefined],
  [{ deleted: true }, undefined],
  [{ locked: true }, undefined],
  [{ op: true }, undefined],
  [{ kind: 'poll' }, undefined],
  [{ kind: 'system' }, undefined],
])('%j forwards as %j', (given, plan) => {
  expect(forwardPlan(message(given))).toEqual(plan);
});

test('only chats that the user may write in receive a forward', () => {
  const chats = [
    { id: 'private', type: 'private' },
    { id: 'group', type: 'group' },
    { id: 'own channel', type: 'channel', admins: ['me'] },
    { id: 'channel', type: 'channel', admins: ['u1'] },
    { id: 'space', type: 'space' },
    { id: 'blocked', type: 'private', blocked: true },
    { id: 'removed', type: 'group', removed: true },
  ] as ChatRow[];
  const ids = forwardTargets(chats).map(({ id }) => id);
  // A channel qualifies only when its admins include "me".
  expect(ids).toEqual(['private', 'group', 'own channel']);
});

// Only the part after the last dot counts, and a name without a dot is looked up whole, so "png"
// matches. An empty fallback gives way to the generic type.
test.each([
  ['A.PDF', undefined, 'application/pdf'],
  ['a.tar.jpg', undefined, 'image/jpeg'],
  ['png', undefined, 'image/png'],
  ['a.xyz', 'text/x', 'text/x'],
  ['a', '', 'application/octet-stream'],
])('%s is sent as a file of type %s or %s', (name, fallback, type) => {
  expect(forwardType(name, fallback)).toBe(type);
});

/*
 * Checks what a screen reader is told about a message: the label in its reading order, and the
 * names of the actions offered. Each case changes a few fields of one basic group message and
 * compares the whole result, so a changed order or wording fails too.
 */
import { expect, test } from 'vitest';
import type { BubbleProps } from '#/chat/types';
import { registerPeople } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import { bubbleActions, bubbleLabel } from './bubbleAccessibility';

// Runs before the tests, as the labels look names up in this shared registry. "u-unknown" is left
// out on purpose of the lookup, and its label falls back to the chat's name.
registerPeople([{ userId: 'u-rani', name: 'Rani' }], 'u-me');

const nothing = () => {};

/**
 * The text contains markup, so each label also shows that the asterisks are not read out. `more`
 * is spread last and can replace `first`.
 */
function bubble(m: Partial<MessageRow>, more: Partial<BubbleProps> = {}) {
  const row: MessageRow = {
    id: 'm1',
    from: 'u-rani',
    kind: 'text',
    text: '**Hi**',
    day: 'Today',
    time: '10:42',
    ...m,
  };
  // Only some of the chat's fields are given, which is why the result needs the cast.
  const chat = { type: 'group', name: 'Walks', memberIds: [], locked: false, canProfile: true };
  return { m: row, chat, first: true, ...more } as BubbleProps;
}

test.each<[string, Partial<MessageRow>, Partial<BubbleProps>]>([
  ['Rani, Hi, 10:42', {}, {}],
  ['Walks, Hi, 10:42', { from: 'u-unknown' }, {}],
  [
    'Rani, Starred, Forwarded, Hi, edited, 10:42',
    { forwarded: true, edited: true },
    { starred: true },
  ],
  ['Rani, This message was deleted, 10:42', { deleted: true, forwarded: true, edited: true }, {}],
  ['You, Hi, 10:42, Read', { from: 'me', status: 'read' }, {}],
  ['You, Hi, 10:42, Failed to send', { from: 'me', status: 'failed' }, {}],
  [
    'You, Hi, 10:42, Refused by the server, not sent again',
    { from: 'me', status: 'failed', rejected: true },
    {},
  ],
  [
    "You, Hi, 10:42, Could not be opened on the recipient's device. Tap to send again",
    { from: 'me', status: 'sent', unopened: true },
    {},
  ],
])('a message is read out as %j', (label, m, more) => {
  expect(bubbleLabel(bubble(m, more))).toBe(label);
});

test('offers the available actions, and the profile only where the name is shown', () => {
  const can = { onReply: nothing, onMenu: nothing, onProfile: nothing };
  const names = (more: Partial<BubbleProps>) =>
    bubbleActions(bubble({}, more)).map(({ name }) => name);
  // No primary action is passed, so `activate` stands for the reply here.
  expect(names(can)).toEqual(['activate', 'menu', 'profile']);
  expect(names({ ...can, first: false })).toEqual(['activate', 'menu']);
  expect(names({})).toEqual([]);
});

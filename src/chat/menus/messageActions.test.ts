/*
 * Compares the full list of labels in a message's menu, order included, for chats and messages in
 * different states. Each row opens a view on its chat and passes the message straight to
 * `messageActions`, without a pressed link. The rows show how conditions combine: a protected chat
 * loses everything that copies or forwards but still opens a link, and a frozen group loses Reply
 * and Edit but keeps deletion.
 */
import { expect, test } from 'vitest';
import type { ChatRow, MessageRow } from '#/model/records';
import { chat, group, message, open } from '#test/openChatView';
import { messageActions } from './messageActions';

/**
 * Only the sender differs from the own message, so a changed label in these rows comes from who
 * sent it.
 */
const received = { ...message, from: 'sari' };
/**
 * Not in every menu: rows where replying or copying is not possible list their labels one by one.
 */
const ALWAYS = ['Reply', 'Copy text', 'Select text'];
const KEEP = ['Forward', 'Make a task', 'Select'];

test.each<[string, ChatRow, MessageRow, string[]]>([
  [
    'an own message',
    chat,
    message,
    ['Reply', 'Edit', 'Copy text', 'Select text', ...KEEP, 'Pin', 'Star', 'Delete for everyone'],
  ],
  ['a received one', chat, received, [...ALWAYS, ...KEEP, 'Pin', 'Star', 'Report']],
  [
    'a received message in a chat stored on devices',
    { ...group, deviceOnly: true },
    received,
    [...ALWAYS, ...KEEP, 'Star', 'Report', 'Delete from this device'],
  ],
  [
    'a protected chat',
    { ...chat, protect: { own: true, effective: true } },
    { ...received, text: 'https://example.com' },
    ['Reply', 'Open link', 'Pin', 'Star', 'Report'],
  ],
  [
    'a message that was refused',
    chat,
    { ...message, seq: undefined, status: 'failed', rejected: true },
    ['Copy text', 'Select text', 'Forward', 'Select', 'Discard message'],
  ],
  [
    'a frozen group, which has no composer',
    { ...group, frozen: true, admins: ['me'] },
    message,
    ['Copy text', 'Select text', ...KEEP, 'Pin', 'Star', 'Delete for everyone'],
  ],
  ['a demo chat', { ...chat, live: undefined }, message, [...ALWAYS, 'Forward', 'Select']],
  [
    'a group that the user has left',
    { ...group, removed: true },
    message,
    ['Copy text', 'Select text'],
  ],
])('the menu of %s', (_name, row, of, labels) => {
  const { view } = open({ chat: row });
  expect(messageActions(view, of).map(({ label }) => label)).toEqual(labels);
});

/*
 * Checks that of three unread chats only the one neither hidden nor muted is counted.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { unreadChats } from './listedChats';

test('the badge counts only chats that the list shows', () => {
  const unread = { type: 'group', unread: 1 } as ChatRow;
  expect(unreadChats([unread, { ...unread, hidden: true }, { ...unread, muted: true }])).toBe(1);
});

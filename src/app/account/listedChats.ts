/** Which chats each tab shows. */
import { isOffList } from '#/model/chats/chatRules';
import type { ChatRow } from '#/model/records';

/** Spaces come with their own screens. */
export const hasScreen = (row: ChatRow) => row.type !== 'space';

/** The open chat stays listed though it would be off the list. */
export const inboxChats = (rows: readonly ChatRow[], openId?: string) =>
  rows.filter((row) => hasScreen(row) && (row.id === openId || !isOffList(row)));

export const contactChats = (rows: readonly ChatRow[]) =>
  rows.filter((row) => hasScreen(row) && !row.removed);

export const unreadChats = (rows: readonly ChatRow[]) =>
  rows.filter((row) => hasScreen(row) && row.unread > 0 && !row.muted).length;

/** Which chats each tab shows. */
import type { ChatId } from '#/base/ids';
import { isOffList } from '#/model/chats/chatRules';
import type { ChatRow } from '#/model/records';

const isSpace = (row: ChatRow) => row.type === 'space';

/** The tab that lists a row. Without a tab of their own, spaces are listed with the chats. */
export const listTabOf = (row: ChatRow | undefined, hasSpacesTab: boolean) =>
  hasSpacesTab && row && isSpace(row) ? 'spaces' : 'chats';

/** The open chat stays listed even if it would otherwise be hidden. */
export const inboxChats = (rows: readonly ChatRow[], openId?: ChatId) =>
  rows.filter((row) => row.id === openId || !isOffList(row));

export const contactChats = (rows: readonly ChatRow[]) =>
  rows.filter((row) => !isSpace(row) && !row.removed);

/** For the tab's badge. A chat that is kept off the list would leave a badge that nothing clears. */
export const unreadChats = (rows: readonly ChatRow[]) =>
  rows.filter((row) => !isSpace(row) && row.unread > 0 && !row.muted && !isOffList(row)).length;

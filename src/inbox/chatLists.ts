/** Which chats the list shows and in which order, and what it says when it shows none. */
import type { ChatId } from '#/base/ids';
import type { TextKey } from '#/i18n/textKeys';
import { nameHas } from '#/model/people/nameHas';
import type { ChatRow } from '#/model/records';
import type { SyncState } from '#/ui/feedback/OfflineNotice';

export type Filter = 'all' | 'unread' | 'groups' | 'channels' | 'spaces' | 'archived' | 'starred';

interface FilterRule {
  id: Filter;
  label: TextKey;
  lists(chat: ChatRow): boolean;
  /** The filter's chip shows only while there is something to list. */
  onDemand?: true;
  /** Its chip also shows while it is selected. */
  staysSelected?: true;
}

/** A space counts its edits as unread, but never shows them. */
export const hasUnread = (chat: ChatRow) => chat.unread > 0 && chat.type !== 'space';

/** In the order of their chips. */
const FILTERS: readonly FilterRule[] = [
  { id: 'all', label: 'mob.inbox.filterAll', lists: () => true },
  { id: 'unread', label: 'mob.inbox.filterUnread', lists: hasUnread },
  { id: 'groups', label: 'mob.inbox.filterGroups', lists: (chat) => chat.type === 'group' },
  {
    id: 'channels',
    label: 'mob.inbox.filterChannels',
    lists: (chat) => chat.type === 'channel',
    onDemand: true,
  },
  {
    id: 'spaces',
    label: 'mob.inbox.filterSpaces',
    lists: (chat) => chat.type === 'space',
    onDemand: true,
    staysSelected: true,
  },
  {
    id: 'archived',
    label: 'mob.inbox.filterArchived',
    lists: (chat) => Boolean(chat.archived),
    onDemand: true,
    staysSelected: true,
  },
  // Lists messages in place of chats.
  {
    id: 'starred',
    label: 'shared.star.filter',
    lists: () => false,
    onDemand: true,
    staysSelected: true,
  },
];

export function offeredFilters(
  chats: readonly ChatRow[],
  selected: Filter,
  { spacesOnly = false, hasStars = false } = {},
): readonly FilterRule[] {
  const hasRows = ({ id, lists }: FilterRule) => (id === 'starred' ? hasStars : chats.some(lists));
  return FILTERS.filter(({ id }) => !spacesOnly || id === 'all' || id === 'archived').filter(
    (rule) => !rule.onDemand || (rule.staysSelected && rule.id === selected) || hasRows(rule),
  );
}

export const unreadCount = (chats: readonly ChatRow[]) => chats.filter(hasUnread).length;

/**
 * Archived chats show under their own filter only. Opening an unread chat reads it; it stays under
 * "Unread" while it is open, or the next chat would move under the pointer.
 */
export function listedChats(
  chats: readonly ChatRow[],
  filter: Filter,
  typed: string,
  openId?: ChatId,
): readonly ChatRow[] {
  const { lists } = FILTERS.find(({ id }) => id === filter)!;
  const wantsArchived = filter === 'archived';
  const isKept = ({ id, type }: ChatRow) =>
    filter === 'unread' && id === openId && type !== 'space';
  return chats
    .filter((chat) => Boolean(chat.archived) === wantsArchived && (lists(chat) || isKept(chat)))
    .filter(nameHas(typed))
    .sort(pinnedThenNewest);
}

const pinnedThenNewest = (a: ChatRow, b: ChatRow) =>
  Number(Boolean(b.pinned)) - Number(Boolean(a.pinned)) || b.activity - a.activity;

export type EmptyReason = 'loading' | 'noMatch' | 'nothingInFilter' | 'newcomer';

/** Why a list without rows is empty. */
export function emptyReason(filter: Filter, typed: string, sync?: SyncState): EmptyReason {
  if (typed.trim()) return 'noMatch';
  if (filter !== 'all') return 'nothingInFilter';
  return sync === 'first' ? 'loading' : 'newcomer';
}

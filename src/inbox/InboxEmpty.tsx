/** The empty chat list: first steps for a new user, or the way back to all chats. */

import { useT } from '#/i18n/t';
import { Button } from '#/ui/controls/Button';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { Body } from '#/ui/frame/Body';
import { emptyReason, type Filter } from './chatLists';
import { ListSkeleton } from './ListSkeleton';
import type { InboxScreenProps } from './types';

export interface InboxEmptyProps extends Pick<InboxScreenProps, 'create' | 'sync' | 'spacesOnly'> {
  /**
   * Decides the wording together with `search`: it picks the text for missing spaces and the label
   * of the reset button.
   */
  filter: Filter;
  search: string;
  /** The message search has not answered yet. */
  isSearching: boolean;
  /** Clears the search and the filter. */
  onReset(): void;
}

/**
 * The order of the checks matters. Loading and a running search come first, so that nobody is told
 * that there is nothing while an answer may still arrive. The texts for spaces come before the
 * general newcomer text, which would otherwise also appear in a list of spaces only.
 */
export function InboxEmpty(props: InboxEmptyProps) {
  const { filter, search, sync, create, spacesOnly, isSearching, onReset } = props;
  const t = useT();
  const reason = emptyReason(filter, search, sync);
  if (reason === 'loading') return <ListSkeleton label={t('mob.inbox.loading')} />;
  if (isSearching) return <Loading />;
  // With `spacesOnly`, a newcomer is someone without spaces. In the full list, this text needs the
  // 'spaces' filter to be selected and empty.
  if (spacesOnly ? reason === 'newcomer' : reason === 'nothingInFilter' && filter === 'spaces') {
    // Undefined when spaces can't be created here, which also leaves out the button.
    const onPress = create?.onNewSpace;
    return (
      <Body flush>
        <EmptyState
          icon="notebook"
          title={t('web.chat.noSpacesTitle')}
          hint={create && !spacesOnly ? t('mob.space.inboxEmpty') : undefined}
          action={onPress && { label: t('mob.space.new'), onPress }}
        />
      </Body>
    );
  }
  if (reason === 'newcomer') {
    return (
      <Body flush>
        <EmptyState
          icon="chat"
          title={t('web.chat.noChatsTitle')}
          hint={t('mob.inbox.emptyBody')}
          action={create && { label: t('mob.inbox.newChat'), onPress: create.onNewChat }}
        >
          {create?.onInvite && (
            <Button
              variant="secondary"
              label={t('mob.inbox.inviteFriends')}
              onPress={create.onInvite}
            />
          )}
        </EmptyState>
      </Body>
    );
  }
  // What remains is a search without a match or a filter without chats. Searching for ' budi '
  // under the 'unread' filter without a match names 'budi' in the hint, and the button speaks of
  // filters. Under 'all' it speaks of the search alone, as there is no filter to clear.
  const isSearch = reason === 'noMatch';
  return (
    <Body flush>
      <EmptyState
        icon="searchOff"
        title={t(isSearch ? 'web.chat.noResults' : 'web.chat.noChatsTitle')}
        hint={
          isSearch ? t('web.chat.noMatchBody', { q: search.trim() }) : t('web.chat.noChatsBody')
        }
      >
        <Button
          variant="secondary"
          label={t(filter === 'all' ? 'mob.inbox.clearSearch' : 'mob.inbox.clearFilters')}
          onPress={onReset}
        />
      </EmptyState>
    </Body>
  );
}

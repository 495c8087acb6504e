/** The search field below the header, with the hit counter and the buttons that step through hits. */

import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import type { ChatState } from '#/chat/chatState';
import { useT } from '#/i18n/t';
import { isSearchable } from '#/model/messages/findMessages';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { IconButton } from '#/ui/controls/IconButton';
import { FindField } from '#/ui/fields/FindField';
import { space } from '#/ui/theme/tokens';
import { hitIndex, searchMatches } from './chatSearch';

/**
 * Returns null while the state holds no search, so the part below mounts with a search that is
 * present, and its hooks and match list cost nothing while the bar is closed.
 */
export function SearchBar() {
  const search = useChatState((now) => now.search);
  return search ? <OpenSearchBar {...search} /> : null;
}

function OpenSearchBar(open: NonNullable<ChatState['search']>) {
  const { query, hitId, isLooking, hasFailed } = open;
  const t = useT();
  const { search } = useChatView();
  const { messages } = useChatProps().chat;
  // Filtering reads the text of the loaded messages, so it runs again only when they or the query
  // change. A page of older messages therefore raises the total without a new query.
  const matches = useMemo(() => searchMatches(messages, query), [messages, query]);
  const total = matches.length;
  // Matches run oldest first: with three of them and the hit at index 1, the counter gets n = 2
  // and total = 3. Without a match it stays blank while older messages are being looked through or
  // could not be loaded, because a hit may still exist there.
  const counter = total
    ? t('mob.chat.searchHit', { n: hitIndex(matches, hitId) + 1, total })
    : isLooking || hasFailed
      ? ''
      : t('mob.chat.searchNone');
  // Submitting steps to the older hit even when the buttons are disabled. With no match,
  // `search.older` looks further back, so submitting also repeats a search that failed. With a
  // hardware keyboard the field keeps its focus, so that Enter can be pressed again.
  return (
    <View style={styles.bar}>
      <FindField
        value={query}
        onChangeText={search.type}
        onFocus={search.open}
        onSubmitEditing={search.older}
        blurOnSubmit={!hasKeyboard()}
        placeholder={t('mob.chat.searchPlaceholder')}
        aria-label={t('mob.chat.search')}
        counter={isSearchable(query) ? counter : ''}
      />
      <IconButton
        icon="chevronUp"
        label={t('mob.chat.searchOlder')}
        disabled={!total}
        onPress={search.older}
      />
      <IconButton
        icon="chevronDown"
        label={t('mob.chat.searchNewer')}
        disabled={!total}
        onPress={search.newer}
      />
      <IconButton icon="close" label={t('mob.chat.searchClose')} onPress={search.close} />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space.md,
    paddingRight: space.xs,
    paddingBottom: space.sm,
  },
});

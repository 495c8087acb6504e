/**
 * The people with whom the user has a direct chat, and the ways to find more. A contact is nothing
 * but such a chat: there is no separate list of people.
 */
import { useCallback, useMemo, useState } from 'react';
import { FlatList, type ListRenderItem, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { contactsAlert } from '#/people/discovery/discoveryDialogs';
import type { ContactsScreenProps } from '#/people/types';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Screen } from '#/ui/frame/Screen';
import { ListHeading } from '#/ui/layout/ListHeading';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { Divider } from '#/ui/layout/stacks';
import { useAction } from '#/ui/state/useAction';
import { useStableRows } from '#/ui/state/useStable';
import { space } from '#/ui/theme/tokens';
import { ContactRow, MatchedRow } from './ContactRow';
import { ContactsHeader } from './ContactsHeader';
import { ContactsMenu } from './ContactsMenu';
import {
  contactSections,
  createNameSorter,
  type MatchedPerson,
  newMatches,
} from './contactSections';

/** A heading, a contact or a matched person. */
type Entry = string | ChatRow | MatchedPerson;

const keyOf = (entry: Entry) => (typeof entry === 'string' ? `heading ${entry}` : entry.id);

export function ContactsScreen(props: ContactsScreenProps) {
  const { live, sync } = props;
  const t = useT();
  const [prefill, setPrefill] = useState<{ text: string }>();
  const entries = useEntries(props);
  const renderItem = useRenderItem(props);
  // The demo has neither a connection nor a connection state.
  const hasHeader = Boolean(live || sync);
  return (
    <Screen
      title={t('mob.contacts.title')}
      right={hasHeader && <ContactsMenu {...props} onPicked={(text) => setPrefill({ text })} />}
    >
      <FlatList
        {...onlyChangedRows}
        data={entries}
        keyExtractor={keyOf}
        renderItem={renderItem}
        ListHeaderComponent={hasHeader ? <ContactsHeader {...props} prefill={prefill} /> : null}
        ListEmptyComponent={
          <EmptyText>{t(live ? 'mob.contacts.emptyFind' : 'mob.contacts.empty')}</EmptyText>
        }
        initialNumToRender={14}
        windowSize={7}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: space.sm }}
      />
    </Screen>
  );
}

function useRenderItem(props: ContactsScreenProps): ListRenderItem<Entry> {
  const { onOpen, onProfile } = props;
  const { openingId, onChat } = useMatchedChat(props);
  return useCallback(
    ({ item, index }) => {
      if (typeof item === 'string') return <SectionStart title={item} isFirst={index === 0} />;
      return 'user' in item ? (
        <MatchedRow {...item} {...{ openingId, onChat, onProfile }} />
      ) : (
        <ContactRow chat={item} onOpen={onOpen} onProfile={onProfile} />
      );
    },
    [onOpen, onProfile, openingId, onChat],
  );
}

/** A section without a title gets a line, so that it doesn't read as part of the matched people. */
function SectionStart({ title, isFirst }: { title: string; isFirst: boolean }) {
  if (title) return <ListHeading upperCase>{title}</ListHeading>;
  return <View style={{ paddingVertical: space.xs }}>{!isFirst && <Divider />}</View>;
}

/** The matched people are in the list too, so that a large address book is virtualized as well. */
function useEntries({ chats, discovery }: ContactsScreenProps): Entry[] {
  const title = useT()('mob.contacts.fromContacts');
  const [sortByName] = useState(createNameSorter);
  const users = discovery?.matched?.users;
  const matched = useStableRows(
    useMemo(() => (users ? newMatches(users, chats) : []), [users, chats]),
  );
  return useMemo(() => {
    const contacts = contactSections(chats, sortByName).flatMap((section) => [
      section.title ?? '',
      ...section.data,
    ]);
    return matched.length > 0 ? [title, ...matched, ...contacts] : contacts;
  }, [chats, matched, sortByName, title]);
}

/** Creates and opens the chat with a matched person, one at a time. */
function useMatchedChat({ live, onOpen }: ContactsScreenProps) {
  const { run, busyKey } = useAction();
  const onChat = useCallback(
    (userId: UserId) => {
      if (!live) return;
      void run(() => live.createDirect(userId), {
        key: userId,
        onDone: onOpen,
        errorText: () => void contactsAlert('mob.contacts.errFailed'),
      });
    },
    [live, run, onOpen],
  );
  return { openingId: busyKey, onChat };
}

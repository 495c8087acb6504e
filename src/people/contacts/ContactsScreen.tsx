/**
 * The people with whom the user has a direct chat, and the ways to find more. A contact is nothing
 * but such a chat: there is no separate list of people.
 */
import { useMemo, useState } from 'react';
import { SectionList, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import type { FoundUser } from '#/net/records';
import { contactsAlert } from '#/people/discovery/discoveryDialogs';
import type { ContactsScreenProps } from '#/people/types';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Screen } from '#/ui/frame/Screen';
import { ListHeading } from '#/ui/layout/ListHeading';
import { Divider } from '#/ui/layout/stacks';
import { useAction } from '#/ui/state/useAction';
import { space } from '#/ui/theme/tokens';
import { ContactRow, MatchedRow } from './ContactRow';
import { ContactsHeader } from './ContactsHeader';
import { ContactsMenu } from './ContactsMenu';
import { contactSections, createNameSorter, newMatches } from './contactSections';

type Entry = ChatRow | FoundUser;

interface Section {
  key: string;
  title?: string;
  data: Entry[];
}

export function ContactsScreen(props: ContactsScreenProps) {
  const { live, sync, onOpen, onProfile } = props;
  const t = useT();
  const [prefill, setPrefill] = useState<{ text: string }>();
  const sections = useSections(props);
  const opening = useMatchedChat(props);
  // The demo has neither a connection nor a connection state.
  const hasHeader = Boolean(live || sync);
  return (
    <Screen
      title={t('mob.contacts.title')}
      right={hasHeader && <ContactsMenu {...props} onPicked={(text) => setPrefill({ text })} />}
    >
      <SectionList<Entry, Section>
        sections={sections}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) =>
          'type' in item ? (
            <ContactRow chat={item} onOpen={onOpen} onProfile={onProfile} />
          ) : (
            <MatchedRow user={item} {...opening} onProfile={onProfile} />
          )
        }
        renderSectionHeader={({ section }) => (
          <SectionStart title={section.title} isFirst={section === sections[0]} />
        )}
        stickySectionHeadersEnabled={false}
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

/** A section without a title gets a line, so that it doesn't read as part of the matched people. */
function SectionStart({ title, isFirst }: { title?: string; isFirst: boolean }) {
  if (title) return <ListHeading upperCase>{title}</ListHeading>;
  return <View style={{ paddingVertical: space.xs }}>{!isFirst && <Divider />}</View>;
}

/** The matched people are a section too, so that a large address book is virtualized as well. */
function useSections({ chats, discovery }: ContactsScreenProps): Section[] {
  const title = useT()('mob.contacts.fromContacts');
  const [sortByName] = useState(createNameSorter);
  const users = discovery?.matched?.users;
  return useMemo(() => {
    const matched = users ? newMatches(users, chats) : [];
    const contacts = contactSections(chats, sortByName).map((section) => ({
      ...section,
      key: section.title ?? 'all',
    }));
    return matched.length > 0 ? [{ key: 'matched', title, data: matched }, ...contacts] : contacts;
  }, [chats, users, sortByName, title]);
}

/** Creates and opens the chat with a matched person, one at a time. */
function useMatchedChat({ live, onOpen }: ContactsScreenProps) {
  const { run, busyKey } = useAction();
  function onChat(userId: UserId) {
    if (!live) return;
    void run(() => live.createDirect(userId), {
      key: userId,
      onDone: onOpen,
      errorText: () => void contactsAlert('mob.contacts.errFailed'),
    });
  }
  return { openingId: busyKey, onChat };
}

/**
 * The people the user has a direct chat with, and the way to new ones. A contact is nothing more
 * than such a chat: there is no other list of people.
 */

import { useMemo } from 'react';
import { SectionList, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { FindByPhone } from '#/people/search/FindByPhone';
import type { ContactsScreenProps } from '#/people/types';
import { AppText } from '#/ui/controls/AppText';
import { Tile } from '#/ui/controls/Tile';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import { useRowHeight } from '#/ui/frame/listLayout';
import { Screen } from '#/ui/frame/Screen';
import { GUTTER, space } from '#/ui/theme/tokens';
import { ContactRow } from './ContactRow';
import { contactSections } from './contactSections';

export function ContactsScreen(props: ContactsScreenProps) {
  const { chats, live, sync, onOpen, onProfile } = props;
  const t = useT();
  const height = useRowHeight();
  const sections = useMemo(() => contactSections(chats), [chats]);
  return (
    <Screen title={t('mob.contacts.title')}>
      <SectionList
        sections={sections}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <ContactRow chat={item} height={height} onOpen={onOpen} onProfile={onProfile} />
        )}
        renderSectionHeader={({ section }) => <Letter letter={section.title} />}
        stickySectionHeadersEnabled={false}
        ListHeaderComponent={live || sync ? <Header {...props} /> : undefined}
        ListEmptyComponent={
          <EmptyText>{t(live ? 'mob.contacts.emptyFind' : 'mob.contacts.empty')}</EmptyText>
        }
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: space.sm }}
      />
    </Screen>
  );
}

function Header(props: ContactsScreenProps) {
  const { live, sync, onRetry, onOpen, focusFind } = props;
  return (
    <>
      {!live && sync && <OfflineNotice key={sync} state={sync} onRetry={onRetry} />}
      <FindByPhone live={live} onOpen={onOpen} focus={focusFind} />
      <Tiles {...props} />
    </>
  );
}

/** Without a connection nothing new can begin, but the tiles keep their place. */
function Tiles(props: ContactsScreenProps) {
  const { live, onNewGroup, onNewChannel, onNewSpace, onInvite } = props;
  const t = useT();
  if (live && !onNewGroup && !onNewChannel && !onNewSpace && !onInvite) return null;
  return (
    <View style={styles.tiles}>
      {(onNewGroup || !live) && (
        <Tile icon="people" label={t('mob.group.new')} onPress={onNewGroup} />
      )}
      {onNewChannel && (
        <Tile icon="channel" label={t('web.onb.new.channel')} onPress={onNewChannel} />
      )}
      {onNewSpace && <Tile icon="notebook" label={t('mob.space.new')} onPress={onNewSpace} />}
      {onInvite && (
        <Tile
          icon="link"
          label={t('mob.contacts.tileInvite')}
          accessibilityLabel={t('shared.invite.entry')}
          onPress={onInvite}
        />
      )}
    </View>
  );
}

function Letter({ letter }: { letter?: string }) {
  if (!letter) return <View style={styles.gap} />;
  return (
    <AppText heading={2} size="small" weight="600" tone="fg-3" style={styles.letter}>
      {letter}
    </AppText>
  );
}

const styles = StyleSheet.create({
  tiles: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.md,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
  gap: { height: 4 },
  letter: { paddingHorizontal: GUTTER, paddingTop: space.lg, paddingBottom: space.xs },
});

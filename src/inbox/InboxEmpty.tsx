/** What stands in place of chats: the newcomer's first step, or the way back to all chats. */
import { ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { emptyReason, type Filter } from './chatLists';
import { ListSkeleton } from './ListSkeleton';
import type { InboxScreenProps } from './types';

export interface InboxEmptyProps extends Pick<InboxScreenProps, 'create' | 'sync'> {
  filter: Filter;
  search: string;
  /** Back to all chats. */
  onReset(): void;
}

export function InboxEmpty({ filter, search, sync, create, onReset }: InboxEmptyProps) {
  const t = useT();
  const reason = emptyReason(filter, search, sync);
  if (reason === 'loading') return <ListSkeleton label={t('mob.inbox.loading')} />;
  if (reason === 'newcomer') {
    return (
      <Empty icon="chat" title={t('web.chat.noChatsTitle')} body={t('mob.inbox.emptyBody')}>
        {create && <Button label={t('mob.inbox.newChat')} onPress={create.onNewChat} />}
        {create?.onInvite && (
          <Button
            variant="secondary"
            label={t('mob.inbox.inviteFriends')}
            onPress={create.onInvite}
          />
        )}
      </Empty>
    );
  }
  const isSearch = reason === 'noMatch';
  return (
    <Empty
      icon="searchOff"
      title={t(isSearch ? 'web.chat.noResults' : 'web.chat.noChatsTitle')}
      body={isSearch ? t('web.chat.noMatchBody', { q: search.trim() }) : t('web.chat.noChatsBody')}
    >
      <Button
        variant="secondary"
        label={t(filter === 'all' ? 'mob.inbox.clearSearch' : 'mob.inbox.clearFilters')}
        onPress={onReset}
      />
    </Empty>
  );
}

interface EmptyProps {
  icon: IconName;
  title: string;
  body: string;
  children?: React.ReactNode;
}

function Empty({ icon, title, body, children }: EmptyProps) {
  const { c } = useTheme();
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
      <View style={[styles.badge, { backgroundColor: c['accent-soft'] }]}>
        <Icon name={icon} size={32} color={c.accent} />
      </View>
      <AppText role="heading" size="heading" weight="600" style={styles.centred}>
        {title}
      </AppText>
      <AppText size="input" tone="fg-2" cap="none" style={[styles.centred, styles.body]}>
        {body}
      </AppText>
      <View style={styles.actions}>{children}</View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 32,
    paddingTop: 24,
    paddingBottom: 56,
  },
  badge: {
    width: 72,
    height: 72,
    marginBottom: 8,
    borderRadius: 36,
    alignItems: 'center',
    justifyContent: 'center',
  },
  centred: { textAlign: 'center' },
  body: { maxWidth: 320, lineHeight: 22 },
  actions: { width: '100%', maxWidth: 300, gap: 10, marginTop: 16 },
});

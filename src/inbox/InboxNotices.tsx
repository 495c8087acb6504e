/** The connection state, the operator's announcements and the app's own notice, above the list. */
import { ScrollView, StyleSheet } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import type { InboxScreenProps } from './types';

export function InboxNotices({ chats, sync, onRetry, announcements, notice }: InboxScreenProps) {
  const t = useT();
  return (
    <>
      {(sync === 'offline' || (sync && chats.length > 0)) && (
        <OfflineNotice key={sync} state={sync} onRetry={onRetry} />
      )}
      {!!announcements?.items.length && (
        <ScrollView keyboardShouldPersistTaps="handled" style={styles.announcements}>
          {announcements.items.map(({ id, text }) => (
            <NoticeBar
              key={id}
              text={`${t('shared.announce.from')}: ${isolate(text)}`}
              onDismiss={() => announcements.onClose(id)}
            />
          ))}
        </ScrollView>
      )}
      {notice && <NoticeBar {...notice} />}
    </>
  );
}

// Long announcements scroll, so that they can't push the chats off the screen.
const styles = StyleSheet.create({
  announcements: { flexGrow: 0, flexShrink: 0, maxHeight: '35%' },
});

/** The connection state, the operator's announcements and the app's own notice, above the list. */

import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import type { InboxScreenProps } from './types';

export function InboxNotices({ chats, sync, onRetry, announcements, notice }: InboxScreenProps) {
  const t = useT();
  return (
    <CappedScroll>
      {(sync === 'offline' || (sync && chats.length > 0)) && (
        <OfflineNotice key={sync} state={sync} onRetry={onRetry} />
      )}
      {announcements?.items.map(({ id, text }) => (
        <NoticeBar
          key={id}
          text={`${t('shared.announce.from')}: ${isolate(text)}`}
          onDismiss={() => announcements.onClose(id)}
        />
      ))}
      {notice && <NoticeBar {...notice} />}
    </CappedScroll>
  );
}

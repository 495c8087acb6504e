/** The connection state, the operator's announcements and the app's own notice, above the list. */

import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import type { InboxScreenProps } from './types';

/** Of a phone held sideways, whose bars take half of the height already. */
const SIDEWAYS_SHARE = 1 / 6;

export function InboxNotices({ chats, sync, onRetry, announcements, notice }: InboxScreenProps) {
  const t = useT();
  const isSideways = useIsWindowLow();
  return (
    <CappedScroll share={isSideways ? SIDEWAYS_SHARE : undefined}>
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

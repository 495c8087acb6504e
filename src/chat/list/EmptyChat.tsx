/** The empty state of a conversation without messages. */

import { useT } from '#/i18n/t';
import { historyElsewhere } from '#/model/chats/chatRules';
import type { ChatRow } from '#/model/records';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Body } from '#/ui/frame/Body';
import { MissingHistory } from './MissingHistory';

/** Doesn't call the conversation empty until that is known. */
export function EmptyChat({ chat, onGetHistory }: { chat: ChatRow; onGetHistory?(): void }) {
  const t = useT();
  if (historyElsewhere(chat)) {
    return (
      <Body flush>
        <EmptyState
          icon="devices"
          title={t('shared.history.deviceOnlyTitle')}
          hint={t('shared.history.deviceOnlyBody')}
          action={onGetHistory && { label: t('shared.historySend.get'), onPress: onGetHistory }}
        />
      </Body>
    );
  }
  if (!chat.empty || !chat.live) return <MissingHistory />;
  const isChannel = chat.type === 'channel';
  return (
    <Body flush>
      <EmptyState
        icon={isChannel ? 'channel' : 'chat'}
        hint={t(isChannel ? 'mob.chat.emptyChannel' : 'mob.chat.emptyNew')}
      />
    </Body>
  );
}

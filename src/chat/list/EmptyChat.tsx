/** The empty state of a conversation without messages. */

import { abilitiesIn } from '#/chat/abilities';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { historyElsewhere } from '#/model/chats/chatRules';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Body } from '#/ui/frame/Body';
import { MissingHistory } from './MissingHistory';

/** Doesn't call the conversation empty until that is known. */
export function EmptyChat() {
  // Both hooks run before the first return, since React needs the same hooks on each render.
  const t = useT();
  const { chat, onGetHistory } = useChatProps();
  // Tested first, so a chat whose history is elsewhere gets this explanation even if it is also
  // marked empty. The button is left out when the chat's abilities don't include loading history.
  if (historyElsewhere(chat)) {
    return (
      <Body flush>
        <EmptyState
          icon="devices"
          title={t('shared.history.deviceOnlyTitle')}
          hint={t('shared.history.deviceOnlyBody')}
          action={
            abilitiesIn(chat).loadHistory
              ? { label: t('shared.historySend.get'), onPress: onGetHistory }
              : undefined
          }
        />
      </Body>
    );
  }
  // Only a chat that is both live and marked empty gets past here. MissingHistory draws nothing
  // unless the fetch is known to be impossible, so the screen stays blank while the first page is
  // on its way.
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

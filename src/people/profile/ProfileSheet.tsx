/** The profile of a person, or the overview of a group or channel. */
import { useT } from '#/i18n/t';
import { Sheet } from '#/ui/overlays/Sheet';
import { ChatBody } from './ChatBody';
import { PersonBody } from './PersonBody';
import type { ProfileSheetProps } from './types';

export function ProfileSheet(props: ProfileSheetProps) {
  const { target, chats, onClose } = props;
  const t = useT();
  const chat = chats.find(({ id }) => id === target.chatId);
  if (target.kind === 'chat' && !chat) return null;
  const isGroup = target.kind === 'chat' && chat?.type === 'group';
  const key = target.kind === 'person' ? target.userId : target.chatId;
  return (
    <Sheet title={t(isGroup ? 'mob.group.menu.info' : 'mob.profile.title')} onClose={onClose}>
      {target.kind === 'person' ? (
        <PersonBody
          key={key}
          {...props}
          userId={target.userId}
          group={chat?.type === 'private' ? undefined : chat}
        />
      ) : (
        chat && <ChatBody key={key} {...props} chat={chat} />
      )}
    </Sheet>
  );
}

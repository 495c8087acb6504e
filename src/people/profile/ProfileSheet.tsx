/** The profile of a person, or the overview of a group or channel. */
import { useLayoutEffect, useRef } from 'react';
import type { ScrollView } from 'react-native';
import { useT } from '#/i18n/t';
import { Sheet } from '#/ui/overlays/Sheet';
import { ChatBody } from './ChatBody';
import { PersonBody } from './PersonBody';
import type { ProfileSheetProps } from './types';

export function ProfileSheet(props: ProfileSheetProps) {
  const { target, chats, onClose } = props;
  const t = useT();
  const key = target.kind === 'person' ? target.userId : target.chatId;
  const body = useScrollReset(key);
  const chat = chats.find(({ id }) => id === target.chatId);
  if (target.kind === 'chat' && !chat) return null;
  const isGroup = target.kind === 'chat' && chat?.type === 'group';
  const title = t(isGroup ? 'mob.group.menu.info' : 'mob.profile.title');
  return (
    <Sheet title={title} onClose={onClose} bodyProps={{ ref: body }}>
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

/** The sheet stays open from one profile to the next, and each must start at its top. */
function useScrollReset(profileId: string) {
  const body = useRef<ScrollView>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for every new profile.
  useLayoutEffect(() => {
    body.current?.scrollTo({ y: 0, animated: false });
  }, [profileId]);
  return body;
}

/**
 * The conversation screen of a chat on the server. Each feature gives the commands that it carries
 * out; the code doesn't compile while one is missing.
 */
import { useMemo } from 'react';
import { useAccount } from '#/app/account/useAccount';
import { useHistoryRequest } from '#/app/features/backups';
import { useChatCalls } from '#/app/features/calls';
import { useChatSettings } from '#/app/features/chatSettings';
import { useFileCommands } from '#/app/features/media';
import { useChatReports } from '#/app/features/reports';
import { useChatSpaces } from '#/app/features/spaces';
import { useChatStars } from '#/app/features/stars';
import { eachFeature } from '#/app/panes/eachFeature';
import { useStore } from '#/base/store';
import { ChatScreen } from '#/chat/ChatScreen';
import { refusingCommands } from '#/chat/refusingCommands';
import type { ChatScreenProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { createConversation } from './conversation';
import { useScreenProps } from './useScreenProps';

export function LiveChat({ chat }: { chat: ChatRow }) {
  const t = useT();
  const account = useAccount();
  const { features, navigation, notices } = account;
  const { commands, noticeIn } = useMemo(
    () => createConversation(account, chat.id),
    [account, chat.id],
  );
  const props: ChatScreenProps = {
    chat,
    ...useScreenProps(),
    ...commands,
    ...useFileCommands(chat),
    ...useChatCalls(chat),
    ...useChatReports(chat),
    ...useChatSpaces(chat),
    ...useChatStars(chat),
    ...useHistoryRequest(),
    onProfile: navigation.showProfile,
    settings: useChatSettings(chat),
    notice: noticeIn(useStore(notices)),
  };
  if (chat.removed) return <ChatScreen {...readOnly(props, t('mob.removed.banner'))} />;
  const banner = eachFeature(
    features,
    ({ ChatBanner }) => ChatBanner && <ChatBanner chat={chat} />,
  );
  return <ChatScreen {...props} banner={banner} />;
}

/** For a group that the user is no longer in. It can only be read and deleted. */
const readOnly = (props: ChatScreenProps, reason: string): ChatScreenProps => ({
  ...props,
  ...refusingCommands(reason),
  onForget: props.onForget,
  settings: undefined,
  notice: undefined,
});

/** The screen of the open row, with the props that the features give it. */
import { useAccount } from '#/app/account/useAccount';
import { createChatRemoval } from '#/app/chats/chatRemoval';
import { mergeInputs } from '#/app/inputs';
import { ChatScreen } from '#/chat/ChatScreen';
import type { ChatScreenProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { eachFeature, useEachFeature } from './eachFeature';

const GROUPS = ['settings', 'groupMenu'] as const;
const doNothing = () => {};

export function OpenChat({ chat }: { chat: ChatRow }) {
  const { features } = useAccount();
  const own = features.map((feature) => feature.screenFor?.(chat)).find(Boolean);
  const Screen = own ?? (chat.removed ? RemovedChat : Conversation);
  return <Screen chat={chat} />;
}

function Conversation({ chat }: { chat: ChatRow }) {
  const { features } = useAccount();
  const inputs = useEachFeature((feature) => feature.useChatInputs, chat);
  const banner = eachFeature(
    features,
    ({ ChatBanner }) => ChatBanner && <ChatBanner chat={chat} />,
  );
  const props = mergeInputs<ChatScreenProps, (typeof GROUPS)[number]>(inputs, GROUPS);
  return <ChatScreen {...props} chat={chat} banner={banner} />;
}

/** A group that the user is no longer in. It can only be read and deleted. */
function RemovedChat({ chat }: { chat: ChatRow }) {
  const t = useT();
  const account = useAccount();
  const onPress = () => void createChatRemoval(account).forget(chat);
  return (
    <ChatScreen
      chat={chat}
      onBack={account.navigation.close}
      onSend={doNothing}
      onReact={doNothing}
      closed={{
        text: t('mob.removed.banner'),
        action: { label: t('mob.removed.delete'), onPress },
      }}
    />
  );
}

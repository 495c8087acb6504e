/** The conversation screen of a demo chat, which changes only in the chat list. */
import { useAccount } from '#/app/account/useAccount';
import { useChatCalls } from '#/app/features/calls';
import { useChatStars } from '#/app/features/stars';
import { ChatScreen } from '#/chat/ChatScreen';
import { refusingCommands } from '#/chat/refusingCommands';
import type { ChatScreenProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { reactInDemo, sendInDemo } from './demoMessages';
import { useScreenProps } from './useScreenProps';

export function DemoChat({ chat }: { chat: ChatRow }) {
  const t = useT();
  const { chats } = useAccount();
  // A later spread replaces an earlier one. The refusing commands come first so that the handlers
  // below take the place of those the demo can carry out, while a command nobody replaces goes on
  // refusing.
  const props: ChatScreenProps = {
    chat,
    ...refusingCommands(t('mob.demo.bar')),
    ...useScreenProps(),
    ...useChatCalls(chat),
    isStarred: useChatStars(chat).isStarred,
    onSend(text, replyTo) {
      sendInDemo(chats, chat.id, text, { replyTo });
      // The demo accepts a text at once; the live counterpart returns false for a chat that is
      // read-only or gone.
      return true;
    },
    onReact: (id, emoji) => reactInDemo(chats, chat.id, id, emoji),
  };
  return <ChatScreen {...props} />;
}

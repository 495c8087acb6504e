import type { ChatScreenProps } from '#/chat/types';
import { isChannelReader } from '#/model/chats/channels';

/** False while a notice stands in place of the composer. */
export const canWrite = ({
  chat,
  closed,
  settings,
}: Pick<ChatScreenProps, 'chat' | 'closed' | 'settings'>): boolean =>
  !closed && !isChannelReader(chat) && !chat.frozen && !(chat.blocked && settings?.onBlock);

/** Says that a conversation's messages could not be fetched, so that it doesn't look empty. */
import { useChatProps } from '#/chat/chatContext';
import type { ChatScreenProps } from '#/chat/types';
import { LoadFailed } from '#/ui/feedback/LoadFailed';

/** Such a chat shows only the last message, which came with the chat list. */
export const isHistoryMissing = ({ chat, offline }: ChatScreenProps) =>
  Boolean(offline && chat.live && !chat.loadedSeq && !chat.empty && !chat.removed);

export function MissingHistory() {
  const inputs = useChatProps();
  return isHistoryMissing(inputs) && <LoadFailed onRetry={inputs.onReconnect} />;
}

/** The bytes of attachments: they stay until the last message with them is deleted, cleared or expired. */
import type { Message, State } from '../types';

export function dropMediaOf(state: State, message: Message): void {
  const { mediaId } = message;
  if (!mediaId) return;
  message.mediaId = undefined;
  const media = state.media.get(mediaId);
  const chat = media && state.chats.get(media.chatId);
  const stillUsed = chat?.messages.some((other) => other.mediaId === mediaId);
  if (media && !stillUsed) media.bytes = undefined;
}

/** Bytes that one account keeps here. */
export function bytesKept(state: State, userId: string): number {
  let sum = 0;
  for (const media of state.media.values()) {
    if (media.userId === userId && media.bytes) sum += media.size;
  }
  return sum;
}

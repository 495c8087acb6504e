/** Finds the chats and messages behind the stars, as the starred list shows them. */
import type { ChatId, UserId } from '#/base/ids';
import { toMessage } from '#/model/messages/messageRow';
import type { ChatRow, KeptMessage, MessageRow } from '#/model/records';
import type { Star } from './stars';

export interface StarredItem {
  star: Star;
  chat: ChatRow;
  /** Missing while the message is not on this device. */
  msg?: MessageRow;
}

export interface MessageSource {
  list(chatId: ChatId, limit: number, beforeSeq: number): Promise<KeptMessage[]>;
}

/** `gone` holds the stars whose messages were deleted. */
export async function resolveStars(
  stars: readonly Star[],
  chats: readonly ChatRow[],
  store: MessageSource | undefined,
  meId: UserId,
): Promise<{ items: StarredItem[]; gone: Star[] }> {
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  const items: StarredItem[] = [];
  const gone: Star[] = [];
  for (const star of stars) {
    const chat = byId.get(star.chatId);
    if (!chat) continue;
    const loaded = chat.messages.find((message) => message.id === star.id);
    const msg = loaded ?? (store && (await storedRow(star, store, meId)));
    if (msg?.deleted) gone.push(star);
    else items.push({ star, chat, msg });
  }
  return { items, gone };
}

async function storedRow({ chatId, id, seq }: Star, store: MessageSource, meId: UserId) {
  try {
    const message = (await store.list(chatId, 1, seq + 1)).at(-1);
    return message?.id === id ? toMessage(message, meId) : undefined;
  } catch {
    return undefined;
  }
}

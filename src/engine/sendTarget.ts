/**
 * The chats that messages may be sent to. A dishonest server can call an encrypted chat plain, and
 * only the pin in the store shows the truth. Until that can be read, nothing is sent there.
 */
import type { ChatId } from '#/base/ids';
import { sleep } from '#/base/retry';
import type { Conversation } from '#/model/records';
import type { Engine } from './types';

const RETRY_MS = 5000;

/** Undefined for a chat that is unknown, or that may be encrypted although its record is plain. */
export function sendTarget({ state, pins }: Engine, chatId: ChatId): Conversation | undefined {
  const chat = state.knownChats.get(chatId);
  return chat && pins?.mayBeEncrypted(chat) ? undefined : chat;
}

export const hasUnreadPin = ({ state, pins }: Engine): boolean =>
  pins !== undefined && [...state.knownChats.values()].some(pins.mayBeEncrypted);

/** Returns at once for an unknown chat. Each pass tries to read the pin again. */
export async function untilPinIsRead(engine: Engine, chatId: ChatId, signal: AbortSignal) {
  while (engine.state.knownChats.has(chatId) && !sendTarget(engine, chatId)) {
    engine.kickPass();
    await sleep(RETRY_MS, signal);
  }
}

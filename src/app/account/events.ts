/** What happens in an account that features may react to. Each event has `subscribe`. */
import type { ChatId, MessageId } from '#/base/ids';
import { createListeners } from '#/base/listeners';
import type { IncomingMessage, WaitingMessage } from '#/engine/liveChats.types';

export type AccountEvents = ReturnType<typeof createAccountEvents>;

export const createAccountEvents = () => ({
  /** The event stream reported that something changed. */
  signal: createListeners(),
  streamReady: createListeners<[withCallHistory: boolean]>(),
  streamClosed: createListeners(),
  callHistory: createListeners(),
  incoming: createListeners<[IncomingMessage]>(),
  /** The messages that are scheduled on this device changed. */
  deviceSchedule: createListeners<[WaitingMessage[]]>(),
  /** A chat's messages are gone from this device: it was cleared, deleted or lost. */
  chatEmptied: createListeners<[chatId: ChatId]>(),
  messageRemoved: createListeners<[chatId: ChatId, messageId: MessageId]>(),
  /** A tapped notification opened a chat. */
  chatTapped: createListeners(),
  /** All history on this device was deleted, or as much of it as could be. */
  wiped: createListeners(),
});

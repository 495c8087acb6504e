/** Waits until the engine has listed a chat or loaded a message. */
import type { ChatId } from '#/base/ids';
import { deliveryRetryDelay, sleep } from '#/base/retry';
import type { Store } from '#/base/store';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';

const LISTED = { polls: 25, everyMs: 200 };
const HISTORY = { polls: 100, everyMs: 80 };
const PAGES = { messages: 100, pauseMs: 60, retries: 3 };

/** Resolves to the id of a new chat once it is listed, or after a few seconds. */
export async function whenListed(chats: Store<ChatRow[]>, chatId: ChatId): Promise<ChatId> {
  const isListed = () => chats.get().some(({ id }) => id === chatId);
  for (let polls = 0; polls < LISTED.polls && !isListed(); polls += 1) {
    await sleep(LISTED.everyMs);
  }
  return chatId;
}

/**
 * Loads older pages until `isEnough` holds or nothing more comes. Resolves to false when a page, the
 * newest included, could not be loaded after some tries.
 */
export async function loadUntil(
  chats: Store<ChatRow[]>,
  loadOlder: ChatOperations['loadOlder'],
  chatId: ChatId,
  isEnough: (chat: ChatRow) => boolean,
): Promise<boolean> {
  const row = () => chats.get().find(({ id }) => id === chatId);
  // A chat that has just been opened still shows rows from before its history was read.
  for (let polls = 0; polls < HISTORY.polls; polls += 1) {
    await sleep(HISTORY.everyMs);
    if (row()?.loadedSeq) break;
  }
  for (let failures = 0; ; await sleep(PAGES.pauseMs)) {
    const chat = row();
    if (!chat || isEnough(chat)) return true;
    if (!chat.loadedSeq) return false;
    try {
      if (!(await loadOlder(chatId, PAGES.messages))) return true;
      failures = 0;
    } catch (error) {
      const delayMs = failures < PAGES.retries ? deliveryRetryDelay(error, failures) : undefined;
      if (delayMs === undefined) return false;
      failures += 1;
      await sleep(delayMs);
    }
  }
}

/** Waits until the engine has listed a chat or loaded a message. Every wait has a limit. */
import { sleep } from '#/base/retry';
import type { Store } from '#/base/store';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { ChatRow } from '#/model/records';

const LISTED = { polls: 25, everyMs: 200 };
const HISTORY = { polls: 100, everyMs: 80 };
const PAGES = { most: 20, messages: 100, pauseMs: 60 };

/** Resolves to the id of a new chat once it is listed, or after a few seconds. */
export async function whenListed(chats: Store<ChatRow[]>, chatId: string): Promise<string> {
  const isListed = () => chats.get().some(({ id }) => id === chatId);
  for (let polls = 0; polls < LISTED.polls && !isListed(); polls += 1) {
    await sleep(LISTED.everyMs);
  }
  return chatId;
}

/** Loads older pages until the message is among the rows, or nothing more comes. */
export const reveal = (
  chats: Store<ChatRow[]>,
  loadOlder: ChatOperations['loadOlder'],
  chatId: string,
  messageId: string,
): Promise<void> =>
  loadUntil(chats, loadOlder, chatId, (chat) => chat.messages.some(({ id }) => id === messageId));

/** Loads older pages until `isEnough` holds, a page fails, or nothing more comes. */
export async function loadUntil(
  chats: Store<ChatRow[]>,
  loadOlder: ChatOperations['loadOlder'],
  chatId: string,
  isEnough: (chat: ChatRow) => boolean,
): Promise<void> {
  const row = () => chats.get().find(({ id }) => id === chatId);
  // A chat that has just been opened still shows rows from before its history was read.
  for (let polls = 0; polls < HISTORY.polls; polls += 1) {
    await sleep(HISTORY.everyMs);
    if (row()?.loadedSeq) break;
  }
  for (let pages = 0; pages < PAGES.most; pages += 1) {
    const chat = row();
    if (!chat || isEnough(chat)) return;
    // After a failed page the caller carries on with the messages that are loaded.
    if (!(await loadOlder(chatId, PAGES.messages).catch(() => false))) return;
    await sleep(PAGES.pauseMs);
  }
}

/**
 * Saves the conversation list for the next start, without the last messages that were removed or
 * cleared on this device. The longer the list, the longer the pause between two writes: with
 * thousands of chats one write costs more than the pass that caused it.
 */
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import type { EngineState } from '#/engine/types';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';

export const SAVED_LIST = 'conversations';
const PAUSE_PER_CHAT_MS = 2;

export interface SavedList {
  save(store: LocalStore, list: Conversation[]): void;
  /** The store holds this list already. */
  restored(store: LocalStore, list: Conversation[]): void;
  /** Writes the list again at once if it holds an erased message of this chat. */
  erase(chatId: string): Promise<void>;
  /** Writes at once what still waits. */
  finish(): void;
}

type Erased = Pick<EngineState, 'goneLists' | 'clearedActivity'>;

/** Keeps what the chat's place in the list depends on. */
export function withoutErased(chat: Conversation, erased: Erased): Conversation {
  const { id: chatId, last } = chat;
  if (!last || last.goneHere) return chat;
  const clearedAt = Date.parse(erased.clearedActivity.get(chatId) ?? '');
  const isErased =
    erased.goneLists.get(chatId)?.has(last.id) || Date.parse(last.createdAt) <= clearedAt;
  if (!isErased) return chat;
  const { id, conversationId, senderId, kind, createdAt, seq } = last;
  const blank = { id, conversationId, senderId, kind, createdAt, seq, body: '', goneHere: true };
  return { ...chat, last: blank };
}

export function createSavedList(erased: () => Erased): SavedList {
  const texts = new WeakMap<Conversation, string>();
  let latest: { store: LocalStore; list: Conversation[] } | undefined;
  let isDue = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pause = NO_WAIT;

  const textOf = (chat: Conversation) => {
    const text = texts.get(chat) ?? JSON.stringify(chat);
    texts.set(chat, text);
    return text;
  };

  async function write() {
    clearTimeout(timer);
    timer = undefined;
    if (!latest || !isDue) return;
    const { store } = latest;
    const list = latest.list.map((chat) => withoutErased(chat, erased()));
    latest = { store, list };
    isDue = false;
    pause = waitFor(list.length * PAUSE_PER_CHAT_MS);
    await store.setMeta(SAVED_LIST, `[${list.map(textOf).join(',')}]`).catch(() => {
      // The saved list only speeds up the next start, and the next change saves it again.
      isDue = true;
    });
  }

  return {
    save(store, list) {
      latest = { store, list };
      isDue = true;
      timer ??= setTimeout(write, msLeft(pause));
    },
    restored(store, list) {
      latest ??= { store, list };
    },
    async erase(chatId) {
      const chat = latest?.list.find(({ id }) => id === chatId);
      if (!chat || withoutErased(chat, erased()) === chat) return;
      isDue = true;
      await write();
    },
    finish: () => void write(),
  };
}

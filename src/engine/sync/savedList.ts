/**
 * Saves the conversation list for the next start. The longer the list, the longer the pause
 * between two writes: with thousands of chats one write costs more than the pass that caused it.
 */
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';

export const SAVED_LIST = 'conversations';
const PAUSE_PER_CHAT_MS = 2;

export interface SavedList {
  save(store: LocalStore, list: Conversation[]): void;
  /** Writes at once what still waits. */
  finish(): void;
}

export function createSavedList(): SavedList {
  const texts = new WeakMap<Conversation, string>();
  let waiting: { store: LocalStore; list: Conversation[] } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pause = NO_WAIT;

  const textOf = (chat: Conversation) => {
    const text = texts.get(chat) ?? JSON.stringify(chat);
    texts.set(chat, text);
    return text;
  };

  function write() {
    clearTimeout(timer);
    timer = undefined;
    if (!waiting) return;
    const { store, list } = waiting;
    waiting = undefined;
    pause = waitFor(list.length * PAUSE_PER_CHAT_MS);
    store.setMeta(SAVED_LIST, `[${list.map(textOf).join(',')}]`).catch(() => {
      // The saved list only speeds up the next start, and the next change saves it again.
    });
  }

  return {
    save(store, list) {
      waiting = { store, list };
      timer ??= setTimeout(write, msLeft(pause));
    },
    finish: write,
  };
}

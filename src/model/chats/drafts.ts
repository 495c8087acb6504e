/**
 * Unsent text by chat, kept in memory. Typing doesn't notify listeners; they are notified when the
 * conversation closes or the message is sent.
 */

import { useSyncExternalStore } from 'react';
import type { ChatId } from '#/base/ids';
import { createStore } from '#/base/store';

export function createDraftStore() {
  const texts = new Map<ChatId, string>();
  const version = createStore(0);

  const get = (chatId: ChatId) => texts.get(chatId) ?? '';

  function put(chatId: ChatId, text: string) {
    if (text.trim()) texts.set(chatId, text);
    else texts.delete(chatId);
  }

  const publish = () => version.change((count) => count + 1);

  return {
    get,
    /** Stores the text without notifying listeners. */
    put,
    set(chatId: ChatId, text: string) {
      const before = get(chatId);
      put(chatId, text);
      if (get(chatId) !== before) publish();
    },
    publish,
    any: () => texts.size > 0,
    clear() {
      if (texts.size === 0) return;
      texts.clear();
      publish();
    },
    subscribe: version.subscribe,
    version: version.get,
  };
}

export const drafts = createDraftStore();

/** The first line of a draft, as lists show it. */
export const draftLine = (text: string) => text.trim().split('\n', 1)[0]!.trim();

export const useDraftsVersion = (): number =>
  useSyncExternalStore(drafts.subscribe, drafts.version, drafts.version);

/**
 * Saves the conversation list for the next start, without the last messages that were removed or
 * cleared on this device. The list is long and changes often, so a write waits until the changes
 * pause, unless a message must be erased from it.
 */
import type { ChatId } from '#/base/ids';
import { msLeft, type Wait, waitFor } from '#/base/wait';
import { type Erased, isLastErased } from '#/engine/device/goneHere';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';

export const SAVED_LIST = 'conversations';
const UNCHANGED_MS = 5000;
const LATEST_MS = 30_000;

export interface SavedList {
  save(store: LocalStore, list: Conversation[]): void;
  /** The store holds this list already. */
  restored(store: LocalStore, list: Conversation[]): void;
  /** Writes the list again at once if it holds an erased message of this chat. */
  erase(chatId: ChatId): Promise<void>;
  /** Writes the list again, because the store may have been erased. */
  rewrite(): Promise<void>;
  /** Writes at once what still waits: the app may be about to end. */
  flush(): void;
}

/** Keeps what the chat's place in the list depends on. */
export function withoutErased(chat: Conversation, erased: Erased): Conversation {
  const { last } = chat;
  if (!last || last.goneHere || !isLastErased(chat, erased)) return chat;
  const { id, conversationId, senderId, kind, createdAt, seq } = last;
  const blank = { id, conversationId, senderId, kind, createdAt, seq, body: '', goneHere: true };
  return { ...chat, last: blank };
}

/** Whether the chat or its last message was deleted or edited, and not just followed by a newer one. */
function isErasedIn(list: ReadonlyMap<ChatId, Conversation>, { id, last }: Conversation): boolean {
  if (!last || last.deleted || last.goneHere) return false;
  const now = list.get(id)?.last;
  if (!now || now.seq < last.seq) return true;
  return now.id === last.id && (now.deleted === true || now.body !== last.body);
}

export function createSavedList(erased: () => Erased): SavedList {
  const texts = new WeakMap<Conversation, string>();
  let latest: { store: LocalStore; list: Conversation[] } | undefined;
  /** What the store holds, as far as is known. */
  let written: readonly Conversation[] = [];
  /** When a change is due to be written, even if others follow. */
  let due: Wait | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const textOf = (chat: Conversation) => {
    const text = texts.get(chat) ?? JSON.stringify(chat);
    texts.set(chat, text);
    return text;
  };

  async function write() {
    clearTimeout(timer);
    if (!latest || !due) return;
    const before = written;
    written = latest.list.map((chat) => withoutErased(chat, erased()));
    due = undefined;
    await latest.store.setMeta(SAVED_LIST, `[${written.map(textOf).join(',')}]`).catch(() => {
      // The saved list only speeds up the next start, and the next change saves it again.
      written = before;
      due ??= waitFor(LATEST_MS);
    });
  }

  return {
    save(store, list) {
      const now = new Map(list.map((chat) => [chat.id, chat]));
      const isErased = written.some((chat) => isErasedIn(now, chat));
      latest = { store, list };
      due ??= waitFor(LATEST_MS);
      clearTimeout(timer);
      if (isErased) void write();
      else timer = setTimeout(write, Math.min(UNCHANGED_MS, msLeft(due)));
    },
    restored(store, list) {
      latest ??= { store, list };
      written = list;
    },
    async erase(chatId) {
      const chat = written.find(({ id }) => id === chatId);
      if (!chat || withoutErased(chat, erased()) === chat) return;
      due ??= waitFor(LATEST_MS);
      await write();
    },
    rewrite() {
      due ??= waitFor(LATEST_MS);
      return write();
    },
    flush: () => void write(),
  };
}

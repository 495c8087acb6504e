/**
 * What is out of date in the engine: the next pass reads or shows it again. Whoever changes something
 * calls the function that says what has happened. Every run starts anew.
 */
import type { ChatId } from '#/base/ids';
import type { Conversation } from '#/model/records';

export interface Outdated {
  /** What is stored of this chat has changed, or the user reads it from the start. */
  historyChanged(chatId: ChatId): void;
  /** Something changed that the rows show, but that the chat list may not contain. */
  rowsChanged(): void;
  /** Any chat may have changed on the server. */
  listChanged(): void;
  /** Chats are missing in the list, and the server may know why. */
  chatsMissing(): void;
  /** The day labels of all messages have changed. */
  dayChanged(): void;

  /** For the sync run: whether this is due. It is no longer due afterwards. */
  take(what: 'rows' | 'list' | 'missing'): boolean;
  isListDue(): boolean;

  isHistoryDue(chat: Conversation): boolean;
  /** The history is up to date with some revision, or is being read. */
  hasHistory(chatId: ChatId): boolean;
  historyBegun(chatId: ChatId): void;
  /** Without effect if the history has changed since `historyBegun`. */
  historyRead(chat: Conversation): void;
}

/** Marks a history that is being read; lower than any real revision. */
const READING = -1;

export function createOutdated(): Outdated {
  const due = new Set<string>(['list', 'missing']);
  /** By chat, the `rev` at which its history was read. */
  const revs = new Map<ChatId, number>();
  return {
    historyChanged: (chatId) => void revs.delete(chatId),
    rowsChanged: () => void due.add('rows'),
    listChanged: () => void due.add('list'),
    chatsMissing: () => void due.add('missing'),
    dayChanged: () => revs.clear(),

    take: (what) => due.delete(what),
    isListDue: () => due.has('list'),

    isHistoryDue: ({ id, rev }) => (revs.get(id) ?? READING) < rev,
    hasHistory: (chatId) => revs.has(chatId),
    historyBegun: (chatId) => void revs.set(chatId, READING),
    historyRead({ id, rev }) {
      if (revs.has(id)) revs.set(id, rev);
    },
  };
}

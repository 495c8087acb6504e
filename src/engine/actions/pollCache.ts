/**
 * The last known poll results, for each account and chat. They are kept while the engine runs, so
 * that a chat that is opened again shows them at once.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { createStore, type Store } from '#/base/store';
import type { PollState } from '#/net/types';

const MAX_CHATS = 128;

export interface PollResults {
  states: ReadonlyMap<MessageId, PollState>;
  /** The polls that the last read asked for. */
  asked: ReadonlySet<MessageId>;
  /** The polls for which a vote or a close request is in flight. */
  busy: ReadonlySet<MessageId>;
}

export interface PollCache {
  readonly results: Store<PollResults>;
  /** Raised when a vote starts and when it ends, so that a read that overlaps it is discarded. */
  epoch: number;
  /** The value of `pollGeneration` when the cache was made. */
  readonly generation: number;
  /** How many screens show it. */
  shownBy: number;
}

export const NO_RESULTS: PollResults = { states: new Map(), asked: new Set(), busy: new Set() };

/** Raised by `forgetPolls`; caches of an older generation are no longer used. */
export const pollGeneration = createStore(0);

/** By account, then by chat, oldest first. */
let caches = new WeakMap<AbortSignal, Map<ChatId, PollCache>>();

/** Called when the engine stops: hides all results and drops the answers still in flight. */
export function forgetPolls(): void {
  caches = new WeakMap();
  pollGeneration.change((generation) => generation + 1);
}

const isUnused = ({ shownBy, results }: PollCache) =>
  shownBy === 0 && results.get().busy.size === 0;

export function pollCacheOf(account: AbortSignal, chatId: ChatId): PollCache {
  const byChat = caches.get(account) ?? new Map<ChatId, PollCache>();
  caches.set(account, byChat);
  const known = byChat.get(chatId);
  if (known) return known;
  if (byChat.size >= MAX_CHATS) {
    const oldest = [...byChat].find(([, cache]) => isUnused(cache));
    if (oldest) byChat.delete(oldest[0]);
  }
  const results = createStore(NO_RESULTS);
  const cache = { results, epoch: 0, generation: pollGeneration.get(), shownBy: 0 };
  byChat.set(chatId, cache);
  return cache;
}

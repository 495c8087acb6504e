/** Loads an older page of a chat. Calls that overlap for the same chat share one load. */

import { clamp } from '#/base/clamp';
import type { ChatId } from '#/base/ids';
import { createNamedTimers } from '#/base/namedTimers';
import { pagingCancelled } from '#/engine/chatErrors';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { HistoryCache } from '#/engine/queues.types';
import { withRow } from '#/engine/rows';
import { withStored } from '#/engine/sync/mergeMessages';
import type { Engine } from '#/engine/types';
import type { Conversation } from '#/model/records';
import { loadedMessages, loadOlderInto } from './historyPaging';
import { createPageReader } from './historyReader';

const PAGE = 50;
/** Longer than the screen waits between two pages. */
const REFRESH_MS = 1000;
/**
 * A larger count is cut to this: 500 becomes 100, and 0 becomes 1.
 */
const PAGE_MAX = 100;

/** Shows the page without waiting for a pass, because passes fail while offline. */
function showOlder({ input }: Engine, chat: Conversation, cache: HistoryCache) {
  input.setChats((rows) =>
    withRow(rows, chat.id, (row) => {
      // Messages without a sequence number are passed over. If the row starts at 71 and the cache
      // at 21, 21 to 70 are added. If no message has a number, the result is 0 and nothing is
      // added.
      const oldest = row.messages.find(({ seq }) => seq !== undefined)?.seq ?? 0;
      const older = loadedMessages(cache).filter(({ seq }) => seq < oldest);
      // Reopening sets `loadedSeq` to 0. Such a row isn't extended, but the page stays in the
      // cache.
      return row.loadedSeq ? withStored(row, older, input.meId!, chat) : row;
    }),
  );
}

export function createLoadOlder(engine: Engine): ChatOperations['loadOlder'] {
  const running = new Map<ChatId, Promise<boolean>>();
  const refresh = createNamedTimers<string>();

  /** A pass reads the chat and its newest page, so one follows a run of pages, not each page. */
  function refreshSoon(chatId: ChatId) {
    refresh.start(chatId, REFRESH_MS, () => {
      // A page is still loading, so the pass is put off by another delay.
      if (running.has(chatId)) return refreshSoon(chatId);
      engine.state.outdated.historyChanged(chatId);
      engine.kickPass(chatId);
    });
  }

  async function load(chatId: ChatId, size: number, signal?: AbortSignal): Promise<boolean> {
    const { state, input } = engine;
    const chat = state.knownChats.get(chatId) ?? state.restoredChats.get(chatId);
    // Without a cached window there is no cursor to read below.
    if (!chat || !state.historyPages.has(chatId)) return false;
    const read = createPageReader({ api: input.api, store: input.local, chat, size, signal });
    const check = () => {
      if (signal?.aborted) throw pagingCancelled();
    };
    // Looks the cache up anew on each call, because a pass may replace it during the read.
    const latest = () => engine.state.historyPages.get(chatId);
    const cache = await loadOlderInto(latest, async (before) => {
      check();
      try {
        // The `await` keeps `finally` from running before the read has settled. If the load was
        // cancelled, the check there replaces both a result and an error with the cancellation.
        return await read(before);
      } finally {
        check();
      }
    });
    if (!cache) return false;
    // Nothing is awaited after this, so a cancelled load leaves the cache and the rows as they
    // were.
    check();
    engine.state.historyPages.set(chatId, cache);
    showOlder(engine, chat, cache);
    refreshSoon(chatId);
    return !cache.exhausted;
  }

  return (chatId, count = PAGE, signal) => {
    if (signal?.aborted) return Promise.reject(pagingCancelled());
    const shared = running.get(chatId);
    // The count and signal of this later call have no effect.
    if (shared) return shared;
    const forget = () => {
      // After an abort, a new load may have taken the entry, and the old one must not delete it
      // when it settles.
      if (running.get(chatId) === work) running.delete(chatId);
      signal?.removeEventListener('abort', forget);
    };
    const size = clamp(count, 1, PAGE_MAX);
    const work: Promise<boolean> = load(chatId, size, signal).finally(forget);
    running.set(chatId, work);
    // Forgetting the load at once lets the next call start afresh instead of sharing a cancelled
    // one.
    signal?.addEventListener('abort', forget, { once: true });
    return work;
  };
}

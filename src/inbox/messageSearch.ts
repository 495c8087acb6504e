/** Searches the messages once typing pauses. Answers to an earlier text are dropped. */
import { useEffect, useState } from 'react';
import type { Off } from '#/base/listeners';
import { createStore, patch, useStore } from '#/base/store';
import { isSearchable, type SearchHit } from '#/model/messages/findMessages';
import type { ChatRow } from '#/model/records';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import type { FindMessages } from './types';

interface MessageSearchState {
  /** The previous hits stay while a search is pending, so that the list doesn't flicker. */
  hits: readonly SearchHit[];
  isPending: boolean;
}

const PAUSE_MS = 300;
const IDLE: MessageSearchState = { hits: [], isPending: false };

export function createMessageSearch() {
  const state = createStore(IDLE);

  /** Returns the function that cancels this search. */
  function start(find: FindMessages | undefined, query: string): Off | undefined {
    if (!find || !isSearchable(query)) return void state.set(IDLE);
    patch(state, { isPending: true });
    const running = new AbortController();
    const timer = setTimeout(async () => {
      // A failed search shows as "no results".
      const hits = await find(query, running.signal).catch(() => []);
      if (!running.signal.aborted) state.set({ hits, isPending: false });
    }, PAUSE_MS);
    return () => {
      clearTimeout(timer);
      running.abort();
    };
  }

  return { state, start };
}

export function useMessageSearch(
  find: FindMessages | undefined,
  typed: string,
  chats: readonly ChatRow[],
) {
  const [{ state, start }] = useState(createMessageSearch);
  const [attempt, setAttempt] = useState(0);
  const query = typed.trim();
  // Rises once the device has removed its copies of a chat that was cleared for everyone.
  const cleared = chats.reduce((sum, { clearedSeq = 0 }) => sum + clearedSeq, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt searches again, and cleared hits must go.
  useEffect(() => start(find, query), [start, find, query, attempt, cleared]);
  // After a success, too, because messages may have come during an outage.
  useRetryOnResume(query ? () => setAttempt(attempt + 1) : undefined);
  return useStore(state);
}

/** Searches the messages once typing pauses. Answers to an earlier text are dropped. */
import { useEffect, useReducer, useState } from 'react';
import type { ChatId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import { createStore, patch, useStore } from '#/base/store';
import { isSearchable, type SearchHit } from '#/model/messages/findMessages';
import type { ChatRow } from '#/model/records';
import { usePaneShown } from '#/ui/frame/TabPane';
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
  /**
   * Remembers the server's last answer. A later search opens a new one, because messages may have been
   * deleted meanwhile.
   */
  let open: { query: string; run: ReturnType<FindMessages> } | undefined;

  /** Returns the function that cancels this search. */
  function start(find: FindMessages | undefined, query: string): Off | undefined {
    if (!find || !isSearchable(query)) {
      open = undefined;
      return void state.set(IDLE);
    }
    if (open?.query !== query) {
      open = { query, run: find(query) };
      patch(state, { isPending: true });
    }
    const { run } = open;
    const running = new AbortController();
    const timer = setTimeout(async () => {
      // A failed search shows as "no results".
      const hits = await run(running.signal).catch(() => []);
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
  openId?: ChatId,
) {
  const [{ state, start }] = useState(createMessageSearch);
  const [attempt, repeat] = useReducer((count: number) => count + 1, 0);
  const query = typed.trim();
  // Rises once the device has removed its copies of a chat that was cleared for everyone.
  const cleared = chats.reduce((sum, { clearedSeq = 0 }) => sum + clearedSeq, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt searches again, and other hits take the place of cleared ones.
  useEffect(() => start(find, query), [start, find, query, attempt, cleared]);
  // After a success, too, because messages may have come during an outage.
  useRetryOnResume(query ? repeat : undefined);
  const isShown = usePaneShown();
  useEffect(() => {
    if (isShown && !openId) return;
    // Hits may have been deleted in the chat that covered the list or was open beside it.
    return () => {
      const { hits, isPending } = state.get();
      // The first search for a text must finish, or somebody who goes to and fro never sees its hits.
      if (hits.length > 0 && !isPending) repeat();
    };
  }, [isShown, openId, state]);
  return useStore(state);
}

/**
 * The search in the open conversation. It reads the loaded messages, and loads older ones before it
 * says that there are no more hits. The current hit is kept as a message id, so that its number
 * stays right when messages arrive or are deleted.
 */

import type { MessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import type { OlderSeek } from '#/chat/list/olderSeek';
import { shareCopyText } from '#/model/bodies/shareBody';
import { isSearchable } from '#/model/messages/findMessages';
import type { ChatRow, MessageRow } from '#/model/records';

/** A further letter within this time changes what is looked for. */
const TYPING_PAUSE_MS = 300;

/** The ids of the matching messages, oldest first. */
export function searchMatches(messages: readonly MessageRow[], query: string): string[] {
  if (!isSearchable(query)) return [];
  const wanted = query.trim().toLowerCase();
  const has = (text = '') => text.toLowerCase().includes(wanted);
  // Polls, places and their like are searched by their readable text, not by their encoding.
  return messages
    .filter((m) => !m.deleted && !m.op && (has(shareCopyText(m.text) ?? m.text) || has(m.fileName)))
    .map(({ id }) => id);
}

/** Falls back to the newest match when the hit no longer matches. */
export function hitIndex(matches: readonly MessageId[], hitId?: MessageId): number {
  const index = hitId ? matches.indexOf(hitId) : -1;
  return index < 0 ? matches.length - 1 : index;
}

/** Looks only at what each page has added. */
function hasOlderMatch(loaded: readonly MessageRow[], query: string) {
  let oldestId = loaded[0]?.id;
  return ({ messages }: ChatRow) => {
    const known = messages.findIndex(({ id }) => id === oldestId);
    oldestId = messages[0]?.id;
    return searchMatches(known < 0 ? messages : messages.slice(0, known), query).length > 0;
  };
}

export type ChatSearch = ReturnType<typeof createChatSearch>;

export function createChatSearch(
  state: ChatStore,
  messages: () => readonly MessageRow[],
  jumpTo: (messageId: MessageId) => void,
  seekOlder: OlderSeek,
) {
  function show(query: string, hitId?: MessageId) {
    patch(state, { search: { query, hitId, isLooking: false } });
    if (hitId) jumpTo(hitId);
  }

  /** Shows the next hit in the messages that are loaded, starting over behind the last one. */
  function step(by: 1 | -1) {
    const { query = '', hitId } = state.get().search ?? {};
    const matches = searchMatches(messages(), query);
    const from = hitId ? hitIndex(matches, hitId) : matches.length;
    show(query, matches.at((from + by) % matches.length));
  }

  async function lookFurther(pauseMs: number) {
    const started = state.get().search;
    if (!started || started.isLooking || !isSearchable(started.query)) return;
    const search = { ...started, isLooking: true };
    patch(state, { search });
    const isWanted = () => state.get().search === search;
    await sleep(pauseMs);
    if (!isWanted()) return;
    const goesOn = await seekOlder(isWanted, hasOlderMatch(messages(), search.query));
    if (goesOn) step(-1);
    else if (isWanted()) patch(state, { search: { ...started, hasFailed: true } });
  }

  return {
    /** Also called when the user returns to the open search. */
    open: () => patch(state, { search: state.get().search ?? { query: '' }, isSearchLatest: true }),
    close: () => patch(state, { search: undefined }),
    async type(query: string) {
      const newest = searchMatches(messages(), query).at(-1);
      show(query, newest);
      if (!newest) await lookFurther(TYPING_PAUSE_MS);
    },
    async older() {
      const { query = '', hitId } = state.get().search ?? {};
      const isOldest = hitIndex(searchMatches(messages(), query), hitId) <= 0;
      if (isOldest) await lookFurther(0);
      else step(-1);
    },
    newer: () => step(1),
  };
}

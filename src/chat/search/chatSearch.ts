/**
 * The search in the loaded messages of the open chat. The current hit is kept as a message id, so
 * that its number stays right when messages arrive or are deleted.
 */

import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import { shareCopyText } from '#/model/bodies/shareBody';
import { isSearchable } from '#/model/messages/findMessages';
import type { MessageRow } from '#/model/records';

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
export function hitIndex(matches: readonly string[], hitId?: string): number {
  const index = hitId ? matches.indexOf(hitId) : -1;
  return index < 0 ? matches.length - 1 : index;
}

export type ChatSearch = ReturnType<typeof createChatSearch>;

export function createChatSearch(
  state: ChatStore,
  messages: () => readonly MessageRow[],
  jumpTo: (messageId: string) => void,
) {
  function show(query: string, hitId?: string) {
    patch(state, { search: { query, hitId } });
    if (hitId) jumpTo(hitId);
  }

  function step(by: 1 | -1) {
    const { query = '', hitId } = state.get().search ?? {};
    const matches = searchMatches(messages(), query);
    if (matches.length > 0)
      show(query, matches.at((hitIndex(matches, hitId) + by) % matches.length));
  }

  return {
    open: () => patch(state, { search: state.get().search ?? { query: '' } }),
    close: () => patch(state, { search: undefined }),
    type: (query: string) => show(query, searchMatches(messages(), query).at(-1)),
    older: () => step(-1),
    newer: () => step(1),
  };
}

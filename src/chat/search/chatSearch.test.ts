/*
 * Checks the matching on its own, then drives whole searches over a small set of messages.
 * `openSearch` joins a real chat state to a seek that puts prepared pages in front of the loaded
 * messages. The ids passed to `jumpTo` record the order in which hits are visited, and the state
 * shows whether a search is looking, has ended or has failed. Timers are real, so a query without
 * a loaded match waits out the typing pause.
 */
import { expect, test, vi } from 'vitest';
import { createChatState } from '#/chat/chatState';
import type { OlderSeek } from '#/chat/list/olderSeek';
import { encodePoll } from '#/model/bodies/pollBody';
import type { ChatRow, MessageRow } from '#/model/records';
import { createChatSearch, hitIndex, searchMatches } from './chatSearch';

const poll = encodePoll({ question: 'Lunch?', options: ['Rice', 'Soup'], multiple: false });
/**
 * `gone` has fitting text but is deleted, `b` can match only by its file name, and `c` only by the
 * readable text of its poll.
 */
const messages = [
  { id: 'a', text: 'LUNCH at noon' },
  { id: 'gone', text: 'lunch', deleted: true },
  { id: 'b', text: '', fileName: 'Lunch.pdf' },
  { id: 'other', text: '😀 dinner' },
  { id: 'c', text: poll },
] as MessageRow[];

// `l` and the emoji both occur in these messages, so their empty results come from `isSearchable`
// turning the query down.
test.each([
  ['  Lunch ', ['a', 'b', 'c']],
  ['l', []],
  ['😀', []],
  ['qm-poll', []],
])('the query %j matches %j', (query, ids) => {
  expect(searchMatches(messages, query)).toEqual(ids);
});

/** A search over the loaded `messages`; `older` are the pages that can still be loaded. */
function openSearch(older: MessageRow[][] = [], canLoad = true) {
  // The search reads this through a function, so it sees the pages that the seek adds later. Pages
  // are popped from the end of `older`, so the page next to the loaded messages has to be listed
  // last.
  let loaded = messages;
  const state = createChatState();
  const jumpTo = vi.fn();
  const seekOlder: OlderSeek = async (isWanted, isEnough) => {
    while (isWanted() && older.length > 0) {
      loaded = [...older.pop()!, ...loaded];
      if (isEnough({ messages: loaded } as ChatRow)) break;
    }
    return canLoad && isWanted();
  };
  return { state, jumpTo, search: createChatSearch(state, () => loaded, jumpTo, seekOlder) };
}

test('the search starts at the newest match and wraps around in both directions', async () => {
  const { search, jumpTo } = openSearch();
  await search.type('lunch');
  // The third step back finds no older page and wraps from `a` to `c`; the step forward then wraps
  // from `c` to `a`.
  for (const step of [search.older, search.older, search.older, search.newer]) await step();
  expect(jumpTo.mock.calls.flat()).toEqual(['c', 'b', 'a', 'c', 'a']);
});

test('older messages are loaded before a search ends or starts over', async () => {
  const page = (id: string, text: string) => [{ id, text } as MessageRow];
  const { search, jumpTo } = openSearch([page('x', 'Tea'), page('y', 'Lunch'), page('z', '')]);
  await search.type('lunch');
  // The third step starts at `a`, loads `z` without a match and goes on to `y`, where it stops.
  // The fourth loads `x`, finds nothing and starts over at `c`.
  for (let steps = 0; steps < 4; steps++) await search.older();
  expect(jumpTo.mock.calls.flat()).toEqual(['c', 'b', 'a', 'y', 'c']);
});

test('only the text that was typed last is looked for, and then the search says what it found', async () => {
  const { search, state, jumpTo } = openSearch([[{ id: 'x', text: 'Tea' } as MessageRow]]);
  // This call is not awaited, so the next query replaces its search during the typing pause. It
  // then ends without loading a page, which leaves the page for `tea`.
  const first = search.type('te');
  expect(state.get().search).toMatchObject({ isLooking: true });
  await search.type('tea');
  await first;
  expect(jumpTo.mock.calls).toEqual([['x']]);
  await search.type('nothing');
  // `toEqual` ignores the `hitId` that is present but undefined. The absence of `hasFailed` is
  // what lets the counter say that there are no hits.
  expect(state.get().search).toEqual({ query: 'nothing', isLooking: false });
});

test('a search that could not load older messages does not say that there are none', async () => {
  const { search, state } = openSearch([], false);
  await search.type('tea');
  expect(state.get().search).toMatchObject({ query: 'tea', hasFailed: true });
  await search.type('teas');
  expect(state.get().search).toMatchObject({ hasFailed: true });
});

test('the number of the hit follows its message when the matches change', () => {
  expect(hitIndex(['older', 'a', 'b'], 'a')).toBe(1);
  // An id that is not found falls back to the last index, here 2 - 1 = 1.
  expect(hitIndex(['a', 'b'], 'deleted')).toBe(1);
});

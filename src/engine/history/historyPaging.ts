/**
 * The history of the open chat: a window of the newest messages, reloaded whenever the chat
 * changes, plus the older pages that the user has loaded. If the two can't be joined without a gap,
 * the older pages are dropped. Caches are immutable, so a reload and a page load may overlap.
 */

import type { ChatId, MessageId } from '#/base/ids';
import type { HistoryCache, HistoryPage, PageReader } from '#/engine/queues.types';
import type { KeptMessage } from '#/model/records';

/** A reload reads at least this many pages, unless fewer reach the start of the old window. */
const PAGES_TO_JOIN = 3;
const PAGES_AT_MOST = 10;
/** Windows are only joined if they share this many messages. */
const SHARED_TO_JOIN = 20;

export const emptyHistory: HistoryCache = { msgs: [], recent: [], exhausted: false };

/** The newest stored messages, of which at most `size` were read. */
export const storedHistory = (recent: KeptMessage[], size: number): HistoryCache => ({
  msgs: [],
  recent,
  floor: recent[0]?.seq,
  exhausted: recent.length < size,
});

/** Everything loaded, oldest first. */
export function loadedMessages({ msgs, recent }: HistoryCache): KeptMessage[] {
  const seqs = new Set(recent.map(({ seq }) => seq));
  return [...msgs.filter(({ seq }) => !seqs.has(seq)), ...recent];
}

interface Window {
  messages: KeptMessage[];
  /** The messages start with the first one of the chat. */
  end: boolean;
  /** The lowest sequence number that was read. */
  reached: number;
  /** From this sequence number on, the messages have no gap. */
  from: number;
}

/**
 * Own messages can be stored long before the earlier ones of others have been pulled. So a few shared
 * messages don't prove that the old window has no gap below them.
 */
function isJoined(old: HistoryCache, messages: readonly KeptMessage[]): boolean {
  const top = old.recent.at(-1)?.seq ?? 0;
  const known = new Set(old.recent.map(({ id }) => id));
  const shared = messages.filter(({ seq }) => seq <= top);
  return shared.length >= SHARED_TO_JOIN && shared.every(({ id }) => known.has(id));
}

async function newestWindow(old: HistoryCache, read: PageReader): Promise<Window> {
  const first = await read(0);
  let messages = first.messages;
  const floor = old.floor;
  let reached = messages[0]?.seq ?? 0;
  if (floor === undefined || first.end || reached <= floor) {
    return { messages, end: first.end, reached, from: reached };
  }
  for (let pages = 1; ; pages++) {
    const isEnough = pages >= PAGES_TO_JOIN && isJoined(old, messages);
    if (isEnough || pages >= PAGES_AT_MOST) {
      return { messages, end: false, reached, from: reached };
    }
    const page = await read(reached);
    const isWanted = ({ seq }: KeptMessage) => page.end || seq >= floor;
    messages = [...page.messages.filter(isWanted), ...messages];
    reached = page.messages[0]?.seq ?? reached;
    if (page.messages.length === 0 || reached <= floor || page.end) {
      return { messages, end: page.end, reached, from: floor };
    }
  }
}

/** The old window's older part becomes one of the older pages. */
function joinedOlder(cache: HistoryCache, from: number): KeptMessage[] {
  const known = new Set(cache.msgs.map(({ id }) => id));
  const left = cache.recent.filter(({ id, seq }) => seq < from && !known.has(id));
  return left.length > 0 ? [...cache.msgs, ...left].sort((a, b) => a.seq - b.seq) : cache.msgs;
}

/**
 * `latest` is called again at the end, because an older page may have been added meanwhile, or another
 * read may have replaced the old window.
 */
export async function reloadHistory(
  latest: () => HistoryCache,
  read: PageReader,
): Promise<HistoryCache> {
  const { messages, end, reached, from } = await newestWindow(latest(), read);
  const cache = latest();
  const floor = messages[0]?.seq;
  const isWhole = end || from <= (cache.floor ?? Infinity);
  if (!isWhole && !isJoined(cache, messages)) {
    return { msgs: [], exhausted: false, recent: messages, floor };
  }
  const msgs = isWhole ? cache.msgs : joinedOlder(cache, floor!);
  // Older messages may have been pulled since, even if the last page ended exactly at the oldest one.
  const exhausted = end || (cache.exhausted && reached > (oldestSeq(cache) ?? Infinity));
  return { msgs, exhausted, recent: messages, floor };
}

const oldestSeq = (cache: HistoryCache) => cache.msgs[0]?.seq ?? cache.floor;

/** Returns the cache with one more page, or undefined if there is nothing older to read. */
export async function loadOlderInto(
  latest: () => HistoryCache | undefined,
  read: PageReader,
): Promise<HistoryCache | undefined> {
  const before = latest();
  const cursor = before && !before.exhausted ? oldestSeq(before) : undefined;
  if (cursor === undefined) return undefined;
  const page: HistoryPage = await read(cursor);
  const cache = latest();
  // A reload has dropped the older pages meanwhile, so adding this one would leave a gap.
  if (!cache || oldestSeq(cache) !== cursor) return cache;
  return { ...cache, msgs: [...page.messages, ...cache.msgs], exhausted: page.end };
}

export function withReplaced(
  cache: HistoryCache,
  changed: ReadonlyMap<MessageId, KeptMessage>,
): HistoryCache {
  const replace = (messages: KeptMessage[]) => messages.map((old) => changed.get(old.id) ?? old);
  return { ...cache, msgs: replace(cache.msgs), recent: replace(cache.recent) };
}

/**
 * Changes a loaded message, or removes it if `change` returns undefined. A pass only reloads the
 * newest messages, so it would miss a change in an older page.
 */
export function changeLoaded(
  pages: Map<ChatId, HistoryCache>,
  chatId: ChatId,
  id: MessageId,
  change: (message: KeptMessage) => KeptMessage | undefined,
): void {
  const cache = pages.get(chatId);
  if (!cache) return;
  const apply = (messages: KeptMessage[]) =>
    messages.flatMap((old) => (old.id === id ? (change(old) ?? []) : old));
  pages.set(chatId, { ...cache, msgs: apply(cache.msgs), recent: apply(cache.recent) });
}

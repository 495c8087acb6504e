/**
 * Searches the server's messages and those that only this device has, and joins both into one
 * list. Never fails: a source that doesn't answer has no hits.
 */

import type { ChatId, MessageId, UserId } from '#/base/ids';
import { splitPreview } from '#/model/bodies/linkPreview';
import { shareCopyText } from '#/model/bodies/shareBody';
import { codePointCount, shownStart } from '#/model/chats/limits';
import type { KeptMessage } from '#/model/records';
import { searchableText } from './searchableText';

export interface SearchHit {
  chatId: ChatId;
  id: MessageId;
  seq: number;
  senderId: UserId;
  text: string;
  /** As the server wrote it. */
  createdAt: string;
}

export type ServerHit = Pick<
  KeptMessage,
  'id' | 'conversationId' | 'seq' | 'senderId' | 'body' | 'createdAt'
>;

/**
 * `goneHere`, `clearedThrough` and `readPin` are required: without them, hits would show what the chat
 * hides.
 */
export interface SearchSources {
  server?(query: string, signal?: AbortSignal): Promise<readonly ServerHit[]>;
  local?: {
    search(query: string, limit: number): Promise<readonly { chatId: ChatId; msg: KeptMessage }[]>;
  };
  /** The ids that were removed on this device only. */
  goneHere(chatId: ChatId): Promise<ReadonlySet<string>>;
  /**
   * The sequence number up to which a chat was cleared on this device. What a backup has restored since
   * is in the store, so `local` finds it.
   */
  clearedThrough(chatId: ChatId): Promise<number>;
  /** The sequence number from which a chat is encrypted. Plain hits after it are not trusted. */
  readPin(chatId: ChatId): Promise<number | null | undefined>;
}

const MIN_QUERY = 2;
/** Lower than any sequence number. */
const NO_MESSAGE = -1;

export const isSearchable = (query: string) => codePointCount(query.trim()) >= MIN_QUERY;

export async function findMessages(
  typed: string,
  sources: SearchSources,
  limit = 40,
  signal?: AbortSignal,
): Promise<SearchHit[]> {
  const query = typed.trim();
  if (!isSearchable(query)) return [];
  const [remote, kept] = await Promise.all([
    orElse([], () => sources.server?.(query, signal)),
    orElse([], () => sources.local?.search(query, limit)),
  ]);
  const found = new Map<string, SearchHit>();
  for (const hit of await shownHits(remote, sources)) {
    if (!found.has(hit.id)) found.set(hit.id, serverHit(hit));
  }
  for (const { chatId, msg } of kept) {
    if (!found.has(msg.id)) found.set(msg.id, localHit(chatId, msg));
  }
  const time = (hit: SearchHit) => Date.parse(hit.createdAt);
  return [...found.values()].sort((a, b) => time(b) - time(a)).slice(0, limit);
}

async function orElse<T>(fallback: T, work: () => Promise<T> | undefined): Promise<T> {
  try {
    return (await work()) ?? fallback;
  } catch {
    return fallback;
  }
}

async function shownHits(hits: readonly ServerHit[], sources: SearchSources) {
  const { goneHere, clearedThrough, readPin } = sources;
  const chats = new Map<string, { gone: ReadonlySet<string>; cleared: number; pin: number }>();
  const readChat = async (id: ChatId) => {
    const [gone, cleared, pin] = await Promise.all([
      orElse<ReadonlySet<string>>(new Set(), () => goneHere(id)),
      orElse(0, () => clearedThrough(id)),
      // While the pin can't be read, the chat may be encrypted, so none of its hits is trusted.
      orElse(NO_MESSAGE, async () => (await readPin(id)) ?? Number.POSITIVE_INFINITY),
    ]);
    chats.set(id, { gone, cleared, pin });
  };
  await Promise.all([...new Set(hits.map((hit) => hit.conversationId))].map(readChat));
  return hits.filter(({ conversationId, id, seq }) => {
    const chat = chats.get(conversationId)!;
    return !chat.gone.has(id) && seq > chat.cleared && seq <= chat.pin;
  });
}

/** Shows the readable text of a message rather than its encoded body. */
const shownText = (text: string) => shownStart(shareCopyText(text) ?? splitPreview(text).text);

const serverHit = ({ conversationId, body, id, seq, senderId, createdAt }: ServerHit) => ({
  chatId: conversationId,
  id,
  seq,
  senderId,
  text: shownText(body),
  createdAt,
});

const localHit = (chatId: ChatId, msg: KeptMessage): SearchHit => {
  const { id, seq, senderId, createdAt } = msg;
  return { chatId, id, seq, senderId, text: shownText(searchableText(msg)), createdAt };
};

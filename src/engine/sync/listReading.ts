/**
 * Reads the conversation list with as few requests as possible: none if nothing changed, single
 * chats if few did, and the whole list once a minute, after a failure, or on request.
 */
import type { ChatId } from '#/base/ids';
import { serverWait } from '#/base/retry';
import { isWaiting, waitFor } from '#/base/wait';
import type { Conversation } from '#/model/records';

export const FULL_EVERY_MS = 60_000;
export const SCOPED_MAX = 5;

export interface ListMemo {
  raw: Conversation[];
  /** When the last whole read began. */
  at: number;
}

export interface ListRequest {
  memo?: ListMemo;
  /** Reported changed since the last successful read. */
  ids: readonly ChatId[];
  needFull: boolean;
  now: number;
  full(): Promise<Conversation[]>;
  /** Null when the chat is gone for this user. */
  one(chatId: ChatId): Promise<Conversation | null>;
}

/** Dates are parsed once for each record: thousands of chats are sorted with every change. */
const activities = new WeakMap<Conversation, number>();

function activityOf(chat: Conversation): number {
  const known = activities.get(chat);
  if (known !== undefined) return known;
  const activity = Date.parse(chat.last?.createdAt ?? chat.createdAt) || 0;
  activities.set(chat, activity);
  return activity;
}

export function mergeChanged(
  list: readonly Conversation[],
  changed: ReadonlyMap<ChatId, Conversation | null>,
): Conversation[] {
  const others = list.filter(({ id }) => !changed.has(id));
  const read = [...changed.values()].filter((chat) => chat !== null);
  return [...others, ...read].sort((a, b) => activityOf(b) - activityOf(a));
}

/** Returns the same memo object if there was nothing to read. */
export async function readList(request: ListRequest): Promise<ListMemo> {
  const { memo, ids, needFull, now } = request;
  const whole = async () => ({ raw: await request.full(), at: now });
  const isStale =
    !memo ||
    needFull ||
    !isWaiting(waitFor(FULL_EVERY_MS, memo.at), now) ||
    ids.length > SCOPED_MAX;
  if (isStale) return whole();
  if (ids.length === 0) return memo;
  const results = await Promise.allSettled(ids.map((id) => request.one(id)));
  const failures = results.filter((result) => result.status === 'rejected');
  const held = failures.find(({ reason }) => isWaiting(serverWait(reason)));
  if (held) throw held.reason;
  if (failures.length > 0) return whole();
  const changed = new Map(
    results.map((result, at) => [ids[at]!, result.status === 'fulfilled' ? result.value : null]),
  );
  return { raw: mergeChanged(memo.raw, changed), at: memo.at };
}

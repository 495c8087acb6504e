/**
 * Reactions on stored messages. `applyReaction` is for callers that hold the chat's row lock; the
 * others take it themselves and must not be called while it is held.
 */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { Check, ReactControl } from '#/crypto/types';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';

type Rows = Pick<LocalStore, 'list' | 'put'>;
export type ReactionChange = Pick<ReactControl, 'id' | 'seq' | 'emoji' | 'on'>;

const EMOJI_PER_MESSAGE = 12;
const noCheck: Check = () => {};

/** The stored message with exactly this id and sequence number. */
export async function storedAt(
  store: Pick<Rows, 'list'>,
  chatId: ChatId,
  id: MessageId,
  seq: number | undefined,
): Promise<KeptMessage | undefined> {
  if (seq === undefined || !Number.isSafeInteger(seq) || seq <= 0) return undefined;
  const [message] = await store.list(chatId, 1, seq + 1);
  return message?.seq === seq && message.id === id ? message : undefined;
}

/** Returns the same object if nothing changes, or if the message has too many different emoji. */
export function withReaction(
  message: KeptMessage,
  userId: UserId,
  emoji: string,
  on: boolean,
): KeptMessage {
  const all = new Map(Object.entries(message.reactions ?? {}));
  const users = all.get(emoji) ?? [];
  if (users.includes(userId) === on) return message;
  if (on && !all.has(emoji) && all.size >= EMOJI_PER_MESSAGE) return message;
  const next = on ? [...users, userId] : users.filter((id) => id !== userId);
  if (next.length > 0) all.set(emoji, next);
  else all.delete(emoji);
  const { reactions: _, ...rest } = message;
  return all.size > 0 ? { ...rest, reactions: Object.fromEntries(all) } : rest;
}

export async function applyReaction(
  store: Rows,
  chatId: ChatId,
  reaction: ReactionChange,
  userId: UserId,
  check = noCheck,
): Promise<KeptMessage | undefined> {
  check();
  const target = await storedAt(store, chatId, reaction.id, reaction.seq);
  check();
  if (!target || target.deleted) return undefined;
  const next = withReaction(target, userId, reaction.emoji, reaction.on);
  if (next === target) return undefined;
  await store.put(chatId, [next]);
  check();
  return next;
}

/** `guard` runs under the row lock; if it returns false, the message is left unchanged. */
export const storeReaction = (
  store: Rows,
  chatId: ChatId,
  reaction: ReactionChange,
  userId: UserId,
  check?: Check,
  guard?: () => Promise<boolean> | boolean,
) =>
  withRows(chatId, async () =>
    guard && !(await guard()) ? undefined : applyReaction(store, chatId, reaction, userId, check),
  );

export interface Toggled {
  /** The message is stored here. */
  held: boolean;
  change?: { message: KeptMessage; on: boolean };
}

/**
 * `beforeWrite` runs first, so that the outbox entry exists before the message shows the reaction.
 */
export const toggleReaction = (
  store: Rows,
  chatId: ChatId,
  target: Omit<ReactionChange, 'on'>,
  userId: UserId,
  beforeWrite: (on: boolean) => Promise<unknown>,
  check: Check = noCheck,
): Promise<Toggled> =>
  withRows(chatId, async () => {
    const message = await storedAt(store, chatId, target.id, target.seq);
    check();
    if (!message) return { held: false };
    if (message.deleted) return { held: true };
    const on = !message.reactions?.[target.emoji]?.includes(userId);
    const next = withReaction(message, userId, target.emoji, on);
    if (next === message) return { held: true };
    await beforeWrite(on);
    check();
    await store.put(chatId, [next]);
    check();
    return { held: true, change: { message: next, on } };
  });

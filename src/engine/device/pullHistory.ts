/**
 * Stores the pulled messages of device-kept chats, and only then acknowledges them. The server may
 * drop its copy as soon as it gets the acknowledgement.
 */
import { abortError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import type { KeyChanges, KeyValues } from '#/crypto/types';
import { storedAt, withReaction } from '#/engine/reactions/storedReactions';
import { handledControls, withControls } from '#/engine/sealed/handledControls';
import { asControl } from '#/engine/sealed/sealedCopies';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { readClearedThrough } from './checkpoints';
import { goneHere, withDeletedForAll } from './goneHere';
import type { PulledChat } from './pulledChat';

export interface Opener {
  begin(): Promise<void>;
  open(rows: KeptMessage[]): Promise<KeptMessage[]>;
  /** Has the changed keys written together with the messages that they opened. */
  commit(write: KeyValues['write']): Promise<void>;
  /** Drops the changed keys. Without effect after a commit, even a failed one. */
  abort(): Promise<void>;
}

export interface StoreOptions {
  store: LocalStore;
  /** After it has fired, nothing is stored: the account may have been deleted with its store. */
  signal?: AbortSignal;
  opener?: Opener;
  /** A reaction in the batch changed this stored message. */
  onReaction?(message: KeptMessage): void;
}

/** The stored rows in the range of a batch, in one read. */
async function storedRange(store: LocalStore, chatId: ChatId, rows: readonly KeptMessage[]) {
  if (rows.length === 0) return new Map<MessageId, KeptMessage>();
  const seqs = rows.map(({ seq }) => seq);
  const [low, high] = [Math.min(...seqs), Math.max(...seqs)];
  const stored = await store.list(chatId, high - low + 1, high + 1);
  return new Map(stored.map((row) => [row.id, row]));
}

/**
 * A sealed copy can only be opened once. If it is pulled again, the stored result of the first
 * attempt is used instead.
 */
async function keepStored(store: LocalStore, chatId: ChatId, rows: KeptMessage[]) {
  const closed = rows.filter((row) => row.enc && !row.secure && !row.deleted);
  if (closed.length === 0) return rows;
  const [handled, stored] = await Promise.all([
    handledControls(store, chatId),
    storedRange(store, chatId, closed),
  ]);
  return rows.map((row) => {
    if (!row.enc || row.secure || row.deleted) return row;
    if (handled.has(row.id)) return asControl(row);
    const kept = stored.get(row.id);
    return kept && (kept.secure || (kept.sealed && kept.sealed === row.body)) ? kept : row;
  });
}

/** Leaves out what was cleared or removed on this device. */
async function stillWanted(store: LocalStore, chatId: ChatId, rows: KeptMessage[]) {
  const [gone, cleared] = await Promise.all([
    goneHere(store, chatId),
    readClearedThrough(store, chatId),
  ]);
  return rows.filter((row) => row.seq > cleared && !gone.has(row.id));
}

interface Batch {
  chatId: ChatId;
  /** Wanted rows, opened. */
  rows: KeptMessage[];
  /** The rows that were in the store already. */
  known: ReadonlySet<KeptMessage>;
  deletedForAll: readonly MessageId[];
}

/**
 * A stored placeholder is never replaced. Neither is the own copy of a sealed message, because the
 * server returns that message to the sending device without its text.
 */
export const isStoredPreferred = (stored: KeptMessage | undefined, pulled: KeptMessage) =>
  !pulled.deleted && (stored?.deleted === true || (stored?.secure === true && !pulled.secure));

/**
 * The server doesn't know the encrypted reactions to messages from before the chat was encrypted.
 * Once control messages have been handled here, they aren't applied again, so when the server
 * delivers such a message again, it keeps its stored reactions.
 */
async function keepReactions(
  store: LocalStore,
  chatId: ChatId,
  stored: ReadonlyMap<string, KeptMessage>,
  rows: KeptMessage[],
) {
  if (stored.size === 0 || (await handledControls(store, chatId)).size === 0) return rows;
  return rows.map((row) => {
    const before = stored.get(row.id);
    if (!before || row.deleted) return row;
    const { reactions: _, ...rest } = row;
    return before.reactions ? { ...rest, reactions: before.reactions } : rest;
  });
}

/** Applies the reactions of a batch, in their order, to its new messages and to stored ones. */
async function applyReactions(
  store: LocalStore,
  chatId: ChatId,
  rows: readonly KeptMessage[],
  batch: readonly KeptMessage[],
) {
  const changed = new Map(rows.map((row) => [row.seq, row]));
  const reacted = new Map<number, KeptMessage>();
  for (const { reaction, senderId } of batch.toSorted((a, b) => a.seq - b.seq)) {
    if (!reaction) continue;
    const { id, seq = 0, emoji, on } = reaction;
    const target = changed.get(seq) ?? (await storedAt(store, chatId, id, seq));
    if (target?.id !== id || target.deleted) continue;
    const next = withReaction(target, senderId, emoji, on);
    if (next === target) continue;
    changed.set(seq, next);
    reacted.set(seq, next);
  }
  return { rows: [...changed.values()], reacted: [...reacted.values()] };
}

/**
 * The caller holds the row lock. Returns the batch's visible messages. They and the keys that they
 * have used up are written in one transaction. If the app could end in between, texts would be lost.
 */
async function storeBatch({ chatId, rows, known, deletedForAll }: Batch, options: StoreOptions) {
  const { store, signal, opener, onReaction } = options;
  // Read again: what was cleared or removed meanwhile stays away.
  const live = await stillWanted(store, chatId, rows);
  const messages = live.filter((row) => !row.control);
  const fresh = messages.filter((row) => !known.has(row));
  const stored = await storedRange(store, chatId, fresh);
  const wanted = fresh.filter((row) => !isStoredPreferred(stored.get(row.id), row));
  const kept = await keepReactions(store, chatId, stored, wanted);
  const changed = await applyReactions(store, chatId, kept, live);
  const controls = rows.filter((row) => row.control).map(({ id }) => id);
  const meta = {
    ...(await withControls(store, chatId, controls)),
    ...(await withDeletedForAll(store, chatId, deletedForAll)),
  };
  const write = async (keys?: KeyChanges) => {
    if (signal?.aborted) throw abortError('the run has stopped');
    await store.put(chatId, changed.rows, { meta, keys });
  };
  await (opener ? opener.commit(write) : write());
  for (const target of changed.reacted) onReaction?.(target);
  return messages;
}

async function openAndStore(chatId: ChatId, pulled: KeptMessage[], options: StoreOptions) {
  const { store, opener } = options;
  const wanted = await stillWanted(store, chatId, pulled);
  const kept = opener ? await keepStored(store, chatId, wanted) : wanted;
  const known = new Set(kept.filter((row, at) => row !== wanted[at]));
  const rows = opener ? await opener.open(kept) : kept;
  const deletedForAll = pulled.filter(({ deleted }) => deleted).map(({ id }) => id);
  const batch = { chatId, rows, known, deletedForAll };
  const messages = await withRows(chatId, () => storeBatch(batch, options));
  return messages.toSorted((a, b) => a.seq - b.seq);
}

async function storeInBatch(chatId: ChatId, rows: KeptMessage[], options: StoreOptions) {
  const { opener } = options;
  await opener?.begin();
  try {
    return await openAndStore(chatId, rows, options);
  } catch (error) {
    await opener?.abort();
    throw error;
  }
}

/** Stores the next messages of a pulled chat. Returns the newest that can be shown. */
export async function storeNext(
  pulled: PulledChat,
  count: number,
  options: StoreOptions,
): Promise<KeptMessage | undefined> {
  const rows = pulled.rows.slice(0, count);
  const messages = await storeInBatch(pulled.chat.id, rows, options);
  pulled.rows.splice(0, count);
  for (const message of messages) {
    const before = pulled.lastStored;
    if (message.media && !message.deleted) pulled.attachments.push({ message, before });
    pulled.lastStored = message.seq;
  }
  return messages.at(-1);
}

/** Acknowledges the messages of a stored chat, but none from the first missing attachment on. */
export async function acknowledge(
  pulled: PulledChat,
  ack: (chatId: ChatId, seq: number) => Promise<unknown>,
): Promise<void> {
  const [missing] = pulled.attachments;
  const seq = missing ? missing.before : pulled.top;
  if (seq === undefined || seq === pulled.acknowledged) return;
  await ack(pulled.chat.id, seq);
  pulled.acknowledged = seq;
}

/**
 * Pulls the history of device-kept chats: fetch the new messages, store them, and only then
 * acknowledge. The server may drop its copy as soon as it gets the acknowledgement.
 */
import { ApiError, isTransient } from '#/base/errors';
import { backoff, sleep } from '#/base/retry';
import { applyReaction } from '#/engine/reactions/storedReactions';
import { addControls, forgetControls, handledControls } from '#/engine/sealed/handledControls';
import { asControl } from '#/engine/sealed/sealedCopies';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { readClearedThrough } from './checkpoints';
import { goneHere } from './goneHere';

const PULL_PAGE = 100;
const PAGE_TRIES = 4;

interface Owed {
  /** The server wants the whole history to be pulled again. */
  refetch: boolean;
  fetched: number;
  clearedThrough: number;
}

type ReadPage = (before: number) => Promise<KeptMessage[]>;

/** Retries a page after a network failure, so that the pages already read are not wasted. */
async function readWithRetries(page: ReadPage, before: number): Promise<KeptMessage[]> {
  for (let tries = 1; ; tries++) {
    try {
      return await page(before);
    } catch (error) {
      const isLost = isTransient(error) && !(error instanceof ApiError);
      if (!isLost || tries === PAGE_TRIES) throw error;
      await sleep(backoff(tries - 1));
    }
  }
}

export async function fetchOwed(
  page: ReadPage,
  { refetch, fetched, clearedThrough }: Owed,
  size = PULL_PAGE,
): Promise<KeptMessage[]> {
  const bound = refetch ? clearedThrough : Math.max(clearedThrough, fetched);
  const pulled: KeptMessage[] = [];
  for (let before = 0; ; ) {
    const messages = await (before === 0 ? page(0) : readWithRetries(page, before));
    const oldest = messages[0];
    if (!oldest) return pulled;
    pulled.push(...messages);
    if (messages.length < size || oldest.seq <= bound + 1) return pulled;
    before = oldest.seq;
  }
}

export interface Opener {
  begin(): Promise<void>;
  open(rows: KeptMessage[]): Promise<KeptMessage[]>;
  commit(): Promise<void>;
  abort(): Promise<void>;
}

export interface PullOptions {
  store: LocalStore;
  ack(chatId: string, seq: number): Promise<unknown>;
  opener?: Opener;
  saveMedia?(message: KeptMessage): Promise<void>;
  /** A reaction in the batch changed this stored message. */
  onReaction?(message: KeptMessage): void;
  /**
   * Called when the batch is stored, before it is acknowledged. Follow-up work belongs here,
   * because the server won't send the batch again even if the answer to the acknowledgement gets
   * lost.
   */
  onStored?(newest: KeptMessage | undefined): Promise<void>;
}

const newest = (rows: readonly KeptMessage[]) =>
  rows.reduce<KeptMessage | undefined>(
    (top, row) => (!top || row.seq > top.seq ? row : top),
    undefined,
  );

/** The stored rows in the range of a batch, in one read. */
async function storedRange(store: LocalStore, chatId: string, rows: readonly KeptMessage[]) {
  if (rows.length === 0) return new Map<string, KeptMessage>();
  const seqs = rows.map(({ seq }) => seq);
  const [low, high] = [Math.min(...seqs), Math.max(...seqs)];
  const stored = await store.list(chatId, high - low + 1, high + 1);
  return new Map(stored.map((row) => [row.id, row]));
}

/**
 * A sealed copy can only be opened once. If it is pulled again, the stored result of the first
 * attempt is used instead.
 */
async function keepStored(store: LocalStore, chatId: string, rows: KeptMessage[]) {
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

interface Batch {
  chatId: string;
  /** Wanted rows, opened. */
  rows: KeptMessage[];
  /** The rows that were in the store already. */
  known: ReadonlySet<KeptMessage>;
  gone: ReadonlySet<string>;
}

/**
 * A stored placeholder is never replaced. Neither is the own copy of a sealed message, because the
 * server returns that message to the sending device without its text.
 */
const isStoredPreferred = (stored: KeptMessage | undefined, pulled: KeptMessage) =>
  stored?.deleted === true || (stored?.secure === true && !pulled.secure);

/** The caller holds the row lock. Returns the batch's visible messages. */
async function storeBatch({ chatId, rows, known, gone }: Batch, options: PullOptions) {
  const { store, onReaction } = options;
  // Read again: a clear that ran meanwhile wins.
  const cleared = await readClearedThrough(store, chatId);
  const live = rows.filter((row) => row.seq > cleared);
  const messages = live.filter((row) => !row.control);
  for (const row of messages) if (row.deleted) await store.removeById(chatId, row.id);
  const fresh = messages.filter((row) => !known.has(row) && !gone.has(row.id));
  const stored = await storedRange(store, chatId, fresh);
  const wanted = fresh.filter((row) => row.deleted || !isStoredPreferred(stored.get(row.id), row));
  if (wanted.length > 0) await store.put(chatId, wanted);
  for (const row of live.toSorted((a, b) => a.seq - b.seq)) {
    if (!row.reaction) continue;
    const target = await applyReaction(store, chatId, row.reaction, row.senderId);
    if (target) onReaction?.(target);
  }
  const controls = rows.filter((row) => row.control).map(({ id }) => id);
  await addControls(store, chatId, controls);
  return messages;
}

async function openAndStore(chatId: string, pulled: KeptMessage[], options: PullOptions) {
  const { store, opener } = options;
  const [gone, cleared, handledBefore] = await Promise.all([
    goneHere(store, chatId),
    readClearedThrough(store, chatId),
    opener ? handledControls(store, chatId) : new Set<string>(),
  ]);
  const wanted = pulled.filter((row) => row.seq > cleared && !gone.has(row.id));
  const kept = opener ? await keepStored(store, chatId, wanted) : wanted;
  const known = new Set(kept.filter((row, at) => row !== wanted[at]));
  const rows = opener ? await opener.open(kept) : kept;
  const messages = await withRows(chatId, () => storeBatch({ chatId, rows, known, gone }, options));
  const newControls = rows.filter((row) => row.control && !handledBefore.has(row.id));
  return { wanted, messages, newControls: new Set(newControls.map(({ id }) => id)) };
}

/** Saves attachments in order, so that after a failure the earlier messages can be acknowledged. */
async function saveAttachments(chatId: string, messages: KeptMessage[], options: PullOptions) {
  let before: KeptMessage | undefined;
  for (const message of messages.toSorted((a, b) => a.seq - b.seq)) {
    if (message.media && !message.deleted) {
      try {
        await options.saveMedia?.(message);
      } catch (error) {
        if (before) await options.ack(chatId, before.seq);
        throw error;
      }
    }
    before = message;
  }
}

/** Returns the newest stored message of the batch. After any failure the batch is pulled again. */
export async function storeThenAck(
  chatId: string,
  pulled: KeptMessage[],
  options: PullOptions,
): Promise<KeptMessage | undefined> {
  const top = newest(pulled);
  if (!top) return undefined;
  const { store, ack, opener } = options;
  await opener?.begin();
  let done: Awaited<ReturnType<typeof openAndStore>>;
  try {
    done = await openAndStore(chatId, pulled, options);
  } catch (error) {
    await opener?.abort();
    throw error;
  }
  try {
    await opener?.commit();
  } catch (error) {
    // The key state was not saved, so these control messages must be applied again.
    await forgetControls(store, chatId, done.newControls).catch(() => {
      // The failed commit is the error to report.
    });
    throw error;
  }
  const last = newest(done.messages);
  await options.onStored?.(last);
  if (done.wanted.length > 0 && options.saveMedia) {
    await saveAttachments(chatId, done.messages, options);
  }
  await ack(chatId, top.seq);
  return last;
}

/**
 * Reads a backup stream into the store, one record at a time. It adds what is missing and never
 * replaces a readable message. Damage ends the restore, and what came before it stays.
 */
import { BackupError, type Cancellation, checkCancelled } from '#/backup/BackupError';
import type { RestoreContext } from '#/backup/types';
import type { ChatId, MessageId, UserId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { readU32 } from '#/crypto/bytes';
import { deletedForAll, type GoneLists, goneHere, withReturned } from '#/engine/device/goneHere';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { withRows } from '#/store/withRows';
import { type ByteSource, fromJson, RECORD, startReading } from './records';
import { fromFile, isLocked, mayRestore } from './rows';

export interface RestoreProgress {
  /** Messages put into the store. */
  restored: number;
  attachments: number;
}

export interface RestoreResult extends RestoreProgress {
  /** The conversations that received something. */
  chatIds: ChatId[];
  /** Messages that the store already had. */
  existing: number;
  /** Messages of conversations that are no longer in the user's list. */
  notMember: number;
  /** Messages that are invalid, were cleared or deleted, or are past auto-delete. */
  dropped: number;
  /** Messages beyond what the device has synced so far; a later restore brings them. */
  waiting: number;
  /** The end record was read, and nothing followed it. */
  complete: boolean;
  /** When the backup was made. */
  createdAt: string;
}

export type RestoreTarget = Pick<LocalStore, 'list' | 'put' | 'putMedia' | 'hasMedia' | 'getMeta'>;

export interface RestoreOptions {
  userId: UserId;
  code: string;
  read: ByteSource;
  context: RestoreContext;
  /** For a restore that goes on after an interruption: the lists of its first attempt. */
  mayReturn?: GoneLists;
  onProgress?(progress: RestoreProgress): void;
  signal?: Cancellation;
}

interface Restore {
  store: RestoreTarget;
  options: RestoreOptions;
  counts: Omit<RestoreResult, 'chatIds' | 'complete' | 'createdAt'>;
  touched: Set<string>;
  mayReturn: GoneLists;
  /** The stored rows of the latest batch by sequence number. Only they may get attachments. */
  batch?: { chatId: ChatId; rows: Map<number, KeptMessage> };
}

/**
 * What the user has removed on this device so far. A restore brings it back, once: what is removed
 * while the restore runs, or removed again, stays away.
 */
export async function removedSoFar(
  store: Pick<RestoreTarget, 'getMeta'>,
  context: RestoreContext,
): Promise<GoneLists> {
  const lists = context().chats.map(async ({ id }) => [id, await goneHere(store, id)] as const);
  return new Map(await Promise.all(lists));
}

export async function restoreBackup(
  store: RestoreTarget,
  options: RestoreOptions,
): Promise<RestoreResult> {
  const nextRecord = await startReading(options.code, options.read);
  const first = await nextRecord();
  if (first?.type !== RECORD.account) throw new BackupError('wrong_code');
  const { userId, createdAt } = fromJson<{ userId: UserId; createdAt: string }>(first.body);
  if (userId !== options.userId) throw new BackupError('other_account');

  const counts = { restored: 0, existing: 0, notMember: 0, dropped: 0, waiting: 0, attachments: 0 };
  const mayReturn = options.mayReturn ?? (await removedSoFar(store, options.context));
  const restore: Restore = { store, options, counts, touched: new Set(), mayReturn };
  for (;;) {
    checkCancelled(options.signal);
    const record = await nextRecord();
    if (!record || record.type === RECORD.end) {
      const complete = !!record && (await options.read(1)).length === 0;
      return { ...counts, chatIds: [...restore.touched], complete, createdAt };
    }
    // Other types are skipped, so that a later version can add some.
    if (record.type === RECORD.batch) await restoreBatch(restore, record.body);
    if (record.type === RECORD.attachment) await restoreAttachment(restore, record.body);
    await sleep(0);
  }
}

function currentChat({ options }: Restore, chatId: ChatId) {
  const { chats, serverNow } = options.context();
  return { chat: chats.find(({ id }) => id === chatId), serverNow };
}

const report = ({ options, counts: { restored, attachments } }: Restore) =>
  options.onProgress?.({ restored, attachments });

async function restoreBatch(restore: Restore, body: Uint8Array) {
  const { chatId, msgs } = fromJson<{ chatId: ChatId; msgs: unknown[] }>(body);
  const { counts } = restore;
  restore.batch = undefined;
  const { chat, serverNow } = currentChat(restore, chatId);
  if (!chat) {
    counts.notMember += msgs.length;
    return;
  }
  const candidates: KeptMessage[] = [];
  for (const given of msgs) {
    const rebuilt = fromFile(given, serverNow ?? Date.now());
    const row = rebuilt && { ...rebuilt, conversationId: chatId };
    if (!row || isLocked(row) || !mayRestore(row, chat, serverNow)) counts.dropped++;
    else if (row.seq > (chat.syncedSeq ?? Infinity)) counts.waiting++;
    else candidates.push(row);
  }
  if (candidates.length === 0) return;
  await withRows(chatId, () => putMissing(restore, chatId, candidates));
  report(restore);
}

async function readRemovals({ store, mayReturn }: Restore, chatId: ChatId) {
  const gone = await goneHere(store, chatId);
  const deleted = await deletedForAll(store, chatId);
  const isReturning = (id: MessageId) =>
    gone.has(id) && !deleted.has(id) && mayReturn.get(chatId)?.has(id) === true;
  const staysAway = (id: MessageId) => (gone.has(id) || deleted.has(id)) && !isReturning(id);
  return { gone, isReturning, staysAway };
}

/** Whether the file's row is better than the stored one, which would otherwise be kept. */
const isReplaced = (stored: KeptMessage, row: KeptMessage, isReturning: boolean) =>
  stored.id === row.id && (isLocked(stored) || (isReturning && !stored.deleted));

async function putMissing(restore: Restore, chatId: ChatId, candidates: KeptMessage[]) {
  const { store, counts } = restore;
  const { gone, isReturning, staysAway } = await readRemovals(restore, chatId);
  const lowest = candidates.reduce((seq, row) => Math.min(seq, row.seq), Infinity);
  const highest = candidates.reduce((seq, row) => Math.max(seq, row.seq), 0);
  const inRange = await store.list(chatId, highest - lowest + 1, highest + 1);
  const storedBySeq = new Map(inRange.map((row) => [row.seq, row]));
  const rows = new Map<number, KeptMessage>();
  const missing: KeptMessage[] = [];
  for (const row of candidates) {
    const stored = storedBySeq.get(row.seq);
    if (!stored && staysAway(row.id)) counts.dropped++;
    else if (!stored || isReplaced(stored, row, isReturning(row.id))) {
      missing.push(row);
      rows.set(row.seq, row);
    } else {
      counts.existing++;
      if (stored.id === row.id && !stored.deleted) rows.set(row.seq, stored);
    }
  }
  restore.batch = { chatId, rows };
  if (missing.length === 0) return;
  const returned = new Set(missing.map(({ id }) => id));
  await store.put(chatId, missing, { meta: withReturned(chatId, gone, returned) });
  for (const id of returned) restore.mayReturn.get(chatId)?.delete(id);
  counts.restored += missing.length;
  restore.touched.add(chatId);
}

interface AboutAttachment {
  chatId: ChatId;
  mediaId: string;
  seq: number;
  mime: unknown;
}

async function restoreAttachment(restore: Restore, body: Uint8Array) {
  const { store, batch } = restore;
  const bytesAt = 4 + readU32(body, 0);
  const { chatId, mediaId, seq, mime } = fromJson<AboutAttachment>(body.subarray(4, bytesAt));
  const row = batch?.chatId === chatId ? batch.rows.get(seq) : undefined;
  if (!row?.media || row.media.id !== mediaId || typeof mime !== 'string') return;
  const { chat, serverNow } = currentChat(restore, chatId);
  if (!chat || !mayRestore(row, chat, serverNow) || (await store.hasMedia(mediaId))) return;
  const bytes = body.subarray(bytesAt);
  await store.putMedia(chatId, { mediaId, seq, createdAt: row.createdAt, mime, bytes });
  restore.counts.attachments++;
  restore.touched.add(chatId);
  report(restore);
}

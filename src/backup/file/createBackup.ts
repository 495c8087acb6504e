/**
 * Writes an account's stored messages and attachments as an encrypted stream. It holds one page of
 * rows and one attachment at a time, and waits for the sink after every record.
 */
import { type Cancellation, checkCancelled } from '#/backup/BackupError';
import { timeOf } from '#/backup/outsideData';
import type { ChatId, UserId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { u32be } from '#/crypto/bytes';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { type ByteSink, MAX_BODY_BYTES, RECORD, startWriting, toJson } from './records';
import { belongsInBackup, portable } from './rows';

export interface BackupTally {
  chats: number;
  messages: number;
  attachments: number;
}

export const NOTHING_WRITTEN: BackupTally = { chats: 0, messages: 0, attachments: 0 };

export type BackupSource = Pick<LocalStore, 'maxSeq' | 'list' | 'getMedia'>;

export interface BackupOptions {
  userId: UserId;
  chatIds: readonly ChatId[];
  code: string;
  write: ByteSink;
  /** ISO 8601; the current time by default. */
  createdAt?: string;
  /** ISO 8601. Messages created earlier are left out. */
  since?: string;
  /** True by default. */
  attachments?: boolean;
  onProgress?(tally: BackupTally): void;
  signal?: Cancellation;
}

const PAGE_ROWS = 200;

export async function createBackup(
  store: BackupSource,
  options: BackupOptions,
): Promise<BackupTally> {
  const { userId, createdAt = new Date().toISOString(), attachments = true, since } = options;
  const check = () => checkCancelled(options.signal);
  const isWanted = (row: KeptMessage) =>
    belongsInBackup(row) && (since === undefined || timeOf(row.createdAt) >= Date.parse(since));
  const tally = { ...NOTHING_WRITTEN };

  check();
  const writeRecord = await startWriting(options.code, options.write);
  async function write(type: number, ...body: Uint8Array[]) {
    check();
    await writeRecord(type, ...body);
    check();
  }

  async function writeAttachment(chatId: ChatId, { media, seq }: KeptMessage) {
    const content = media && (await store.getMedia(media.id));
    check();
    if (!content) return;
    const about = toJson({ chatId, mediaId: media.id, seq, mime: content.mime });
    // A reader stops at an oversized record, and would lose everything behind it.
    if (4 + about.length + content.bytes.length > MAX_BODY_BYTES) return;
    await write(RECORD.attachment, u32be(about.length), about, content.bytes);
    tally.attachments++;
  }

  async function writeChat(chatId: ChatId) {
    const chats = tally.chats + 1;
    let below = (await store.maxSeq(chatId)) + 1;
    while (below > 1) {
      check();
      const page = await store.list(chatId, PAGE_ROWS, below);
      // A page is also empty when none of its rows can be decrypted; older ones may still open.
      below = page[0]?.seq ?? below - PAGE_ROWS;
      const rows = page.filter(isWanted);
      if (rows.length > 0) {
        await write(RECORD.batch, toJson({ chatId, msgs: rows.map(portable) }));
        tally.chats = chats;
        tally.messages += rows.length;
        if (attachments) for (const row of rows) await writeAttachment(chatId, row);
        options.onProgress?.({ ...tally });
      }
      await sleep(0);
    }
  }

  await write(RECORD.account, toJson({ userId, createdAt }));
  for (const chatId of new Set(options.chatIds)) {
    check();
    await writeChat(chatId);
  }
  await write(RECORD.end, toJson(tally));
  return tally;
}

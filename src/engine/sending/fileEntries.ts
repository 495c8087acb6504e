/**
 * The entries of unsent files in the outbox. Each file has one from the start, and a copy in the store
 * as soon as the app could end before it is sent. So on a good connection no photo is written twice.
 */
import { failAfter } from '#/base/failAfter';
import type { ChatId, MessageId } from '#/base/ids';
import type { OutgoingFile } from '#/engine/liveChats.types';
import type { FileEntry, OutboxEntry, UnsentFile } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { MessageRow } from '#/model/records';
import { bytesOf } from '#/net/media/uploads';
import type { UploadBody } from '#/net/types';
import { choicesOf } from './choicesOf';
import type { FileJob } from './fileJobs';
import { handOver, handOverSoon, isOfAnotherApp } from './handOver';
import { keptId } from './keptFiles';
import { lastSeqOf } from './ownRows';

const isFileEntry = (entry: OutboxEntry): entry is FileEntry => entry.file !== undefined;

export const fileEntries = ({ queues }: Engine): FileEntry[] =>
  queues.outbox.entries().filter(isFileEntry);

export const fileEntryOf = (engine: Engine, id: MessageId) =>
  fileEntries(engine).find((entry) => entry.id === id);

export function addFile(engine: Engine, chatId: ChatId, row: MessageRow, sent: OutgoingFile) {
  const { id, text, fileName: name = '' } = row;
  const { type, size, batch } = sent;
  const file: UnsentFile = { name, type, size, batch, uploads: 0 };
  const afterSeq = lastSeqOf(engine, chatId);
  const createdAt = new Date().toISOString();
  const item = { id, chatId, text, ...choicesOf(row), afterSeq, createdAt, file };
  engine.queues.outbox.add(item).catch(() => {
    // The file is sent anyway, and its message saved later if that fails.
  });
}

/** Never rejects. */
export const saveFile = ({ queues }: Engine, id: MessageId, change: Partial<UnsentFile>) =>
  queues.outbox
    .update(id, (item) => (item.file ? { ...item, file: { ...item.file, ...change } } : item))
    .catch(() => {
      // What a full phone can't save stays in memory, and every pass tries again.
    });

const READ_MS = 30_000;

/** Another app may never answer, and other files wait until this has ended. */
export const readSource = (body: UploadBody) =>
  failAfter(bytesOf(body), READ_MS, 'the source did not answer');

/**
 * Stores a copy for the next start of the app, or of the account if that ends now. Never rejects:
 * without room there is none.
 */
export async function keepCopy(engine: Engine, job: FileJob, isAccountEnding = false) {
  const { id, chatId, body, prepare } = job;
  const { outbox, keptFiles } = engine.queues;
  const entry = fileEntryOf(engine, id);
  // A photo that is still to be prepared may hold a place that the user doesn't share.
  if (!entry || entry.isKept || prepare || !body || !keptFiles) return;
  const handedOver = handOver(job);
  // Before `keep`, which takes one file at a time: the others would wait for the other app, too. When the
  // account ends, they do wait, because once it starts again, it looks for its files after that turn.
  await Promise.all([isAccountEnding || handedOver, outbox.save()]);
  const read = async () => {
    if (job.lossNotice) throw new Error('the source could not be read before');
    await handOverSoon(job);
    return readSource(job.body!).catch((error) => {
      if (isOfAnotherApp(job.body)) job.lossNotice = 'due';
      throw error;
    });
  };
  const isKept = await keptFiles.keep(id, entry.file.type, read).catch(() => false);
  if (!isKept || !fileEntryOf(engine, id)) return;
  outbox.mark(id, { isKept });
  // The other app may still list a file that it no longer opens.
  if (isOfAnotherApp(job.body)) job.body = undefined;
  engine.changeMessage(chatId, id, ({ preview, ...row }) => ({
    ...row,
    mediaId: keptId(id),
    ...(preview && !isOfAnotherApp({ uri: preview }) && { preview }),
  }));
}

/** Removes the copies of files that have left the outbox. */
export function removeCopies({ queues }: Engine) {
  queues.keptFiles?.tidy().catch(() => {
    // The next start removes what is left.
  });
}

/** Reads the outbox. What the last start of the app could neither store nor upload is lost. */
export async function restoreFiles(engine: Engine, jobs: ReadonlyMap<MessageId, FileJob>) {
  const { outbox, keptFiles } = engine.queues;
  await outbox.list();
  const kept = await keptFiles?.tidy();
  for (const { id, file } of fileEntries(engine)) {
    const isKept = kept?.has(keptId(id));
    const state = isKept || file.uploaded ? undefined : 'stopped';
    outbox.mark(id, jobs.has(id) ? { isKept } : { isKept, state });
  }
  return outbox.entries();
}

/**
 * Sending files: shows the row at once, runs the delivery, and handles cancel and retry. What must
 * outlive the app is in the file's entry of the outbox, and the rest in its job.
 */
import { type ChatId, type MessageId, newMessageId } from '#/base/ids';
import { isWaiting } from '#/base/wait';
import type { OutgoingFile, SenderChoices } from '#/engine/liveChats.types';
import type { FileEntry } from '#/engine/queues.types';
import { inOrder, withMessages } from '#/engine/rows';
import type { Engine, FileSending } from '#/engine/types';
import { t } from '#/i18n/t';
import { linkSignals } from '#/net/http/linkedSignal';
import { attemptFile } from './attemptFile';
import { deliver, isWaitingEntry, StoppedError } from './deliver';
import {
  addFile,
  fileEntries,
  fileEntryOf,
  keepCopy,
  removeCopies,
  restoreFiles,
  saveFile,
} from './fileEntries';
import {
  captionProblem,
  type FileDelivery,
  type FileJob,
  fileRow,
  localPreview,
  sizeProblem,
  uploadCancelled,
} from './fileJobs';
import { createFileOrder, type FileOrder } from './fileOrder';
import { outboxMessage } from './outboxMessage';
import { showOwn } from './ownRows';
import { createPreviewUrls, type PreviewRef, type PreviewUrls } from './previewUrls';
import { uploadProgress } from './uploadProgress';

const ATTEMPTS = 4;

interface Files {
  readonly engine: Engine;
  /** By message id. */
  readonly jobs: Map<MessageId, FileJob>;
  readonly previews: PreviewUrls;
  readonly order: FileOrder;
}

function removeJob({ jobs }: Files, job: FileJob) {
  if (jobs.delete(job.id)) job.release?.();
}

function dropPreview({ engine, previews }: Files, { chatId, id }: PreviewRef) {
  engine.changeMessage(chatId, id, (row) => {
    const { preview, ...rest } = row;
    return preview === undefined ? row : rest;
  });
  previews.release(id);
}

/** The copy in the store will be removed. */
function showPosted(files: Files, { chatId, id }: FileJob, mediaId?: string) {
  const { engine, previews } = files;
  engine.changeMessage(chatId, id, (row) => (row.mediaId ? { ...row, mediaId } : row));
  for (const old of previews.sent(id)) dropPreview(files, old);
}

async function attemptOnce(files: Files, delivery: FileDelivery) {
  const { job, signal } = delivery;
  try {
    const answer = await attemptFile(files.engine, delivery);
    if (answer) showPosted(files, job, answer.media?.id);
    return answer?.seq;
  } catch (error) {
    const isRejected = error instanceof StoppedError && error.isRejected;
    // The app may end before the last attempt does.
    if (!signal.aborted && !isRejected) void keepCopy(files.engine, job);
    throw error;
  }
}

/** Releases what is not needed any more, and stores what the next start of the app will need. */
async function afterRun(files: Files, job: FileJob) {
  const { engine } = files;
  const entry = fileEntryOf(engine, job.id);
  if (!entry || entry.rejected) {
    removeJob(files, job);
    removeCopies(engine);
    return;
  }
  await keepCopy(engine, job);
  // Meanwhile the file may have been cancelled, or the account changed.
  if (job.lossNotice !== 'due' || files.jobs.get(job.id) !== job) return;
  job.lossNotice = 'shown';
  engine.notice(t('shared.file.sourceGone'));
}

async function runJob(files: Files, job: FileJob) {
  const { engine, order } = files;
  const { id, chatId } = job;
  const { outbox } = engine.queues;
  const owner = engine.sendOwner();
  if (job.running || !owner.valid()) return;
  const link = linkSignals(owner.signal);
  const { signal } = link;
  job.running = link;
  function entry() {
    const current = signal.aborted || !owner.valid() ? undefined : fileEntryOf(engine, id);
    if (!current) throw uploadCancelled();
    return current;
  }
  const untilTurn = () => order.untilTurn(entry(), signal);
  const attempt = () => attemptOnce(files, { job, owner, signal, entry, untilTurn });
  await deliver({ engine, outbox, owner, chatId, id, signal, attempts: ATTEMPTS, attempt });
  link.close();
  job.running = undefined;
  order.onEnd();
  // A chat that can't be cleared gets its unsent messages back, and they still need their files.
  await engine.parts.holds.untilReleased(chatId);
  if (!signal.aborted && owner.valid()) await afterRun(files, job);
}

function cancelJob(files: Files, job: FileJob) {
  job.running?.abort(uploadCancelled());
  removeJob(files, job);
  uploadProgress.end(job.id);
  files.engine.parts.holds.drop(job.id);
}

function sendFile(
  files: Files,
  chatId: ChatId,
  file: OutgoingFile,
  caption: string,
  choices: SenderChoices,
): boolean {
  const { engine } = files;
  const isEncrypted = Boolean(engine.state.knownChats.get(chatId)?.e2ee);
  // What a file weighs that is still to be prepared is checked when it is.
  const checkSize = () => (file.prepare ? undefined : sizeProblem(file.size, isEncrypted));
  const problem = captionProblem(caption) ?? checkSize();
  if (problem || !engine.input.enabled) {
    if (problem) engine.notice(problem);
    file.release?.();
    return false;
  }
  const id = newMessageId();
  const row = fileRow(id, file, caption, choices);
  const preview = row.preview ? undefined : localPreview(row, file);
  if (preview) files.previews.add(chatId, id, preview, file.size);
  addFile(engine, chatId, row, file);
  showOwn(engine, chatId, preview ? { ...row, preview } : row);
  const { body, release, prepare } = file;
  const job: FileJob = { id, chatId, body, release, prepare };
  files.jobs.set(id, job);
  // A recording is small, and exists nowhere else.
  if (row.kind === 'audio') void keepCopy(engine, job);
  void runJob(files, job);
  return true;
}

/** As long as the store lists the file, a restart would send it, so the user must see it. */
async function discardCancelled({ engine }: Files, entry: FileEntry) {
  const { outbox } = engine.queues;
  outbox.mark(entry.id, { state: 'stopped' });
  try {
    await outbox.discard(entry.id);
    removeCopies(engine);
  } catch {
    const message = outboxMessage({ ...entry, state: 'stopped' });
    engine.changeChat(entry.chatId, (row) =>
      withMessages(row, inOrder([...row.messages, message])),
    );
  }
}

function cancelUpload(files: Files, chatId: ChatId, id: MessageId): boolean {
  const { engine, jobs, previews } = files;
  const job = jobs.get(id);
  const entry = fileEntryOf(engine, id);
  if (!job || !entry || entry.file.uploaded) return false;
  cancelJob(files, job);
  engine.changeChat(chatId, (row) => ({
    ...row,
    messages: row.messages.filter((message) => message.id !== id),
  }));
  previews.release(id);
  void discardCancelled(files, entry);
  return true;
}

/** After a restart the file is only in the store, or uploaded already. */
function jobOf({ jobs }: Files, { id, chatId }: FileEntry): FileJob {
  const job = jobs.get(id) ?? { id, chatId };
  jobs.set(id, job);
  return job;
}

/** The files that wait and could go out now, in the order in which they were given. */
function dueFiles({ engine, jobs }: Files): FileEntry[] {
  const { paused, knownChats } = engine.state;
  return fileEntries(engine).filter((entry) => {
    const isFree = isWaitingEntry(entry) && !isWaiting(entry.pause) && !jobs.get(entry.id)?.running;
    return isFree && !paused && knownChats.has(entry.chatId);
  });
}

function startDue(files: Files, chatId?: ChatId) {
  for (const entry of dueFiles(files)) {
    if (!chatId || entry.chatId === chatId) void runJob(files, jobOf(files, entry));
  }
}

function retry(files: Files, id: MessageId): boolean {
  const entry = fileEntryOf(files.engine, id);
  if (!entry) return false;
  const job = jobOf(files, entry);
  if (job.running) return true;
  void saveFile(files.engine, id, { uploads: 0 });
  // Those before it must be posted first.
  startDue(files, entry.chatId);
  void runJob(files, job);
  return true;
}

export function createFileSending(engine: Engine): FileSending {
  const previews = createPreviewUrls();
  const files: Files = { engine, jobs: new Map(), previews, order: createFileOrder(engine) };
  function cancelWhere(matches: (job: FileJob) => boolean) {
    for (const job of [...files.jobs.values()].filter(matches)) cancelJob(files, job);
  }
  return {
    sendFile: (chatId, file, caption = '', choices = {}) =>
      sendFile(files, chatId, file, caption, choices),
    cancelUpload: (chatId, id) => cancelUpload(files, chatId, id),
    retry: (id) => retry(files, id),
    restore: () => restoreFiles(engine, files.jobs),
    isDue: () => dueFiles(files).length > 0,
    startDue: () => startDue(files),
    keepAll() {
      for (const job of files.jobs.values()) void keepCopy(engine, job);
    },
    discard(id) {
      cancelWhere((job) => job.id === id);
      previews.release(id);
      removeCopies(engine);
    },
    releaseSent(ids) {
      const sent = [...files.jobs.values()].filter(({ id }) => ids.has(id));
      for (const job of sent) if (!job.running) removeJob(files, job);
      // Until the post is answered, the copy may be needed to store the message on this device.
      if (!sent.some(({ running }) => running)) removeCopies(engine);
    },
    releaseChat(chatId, ids) {
      cancelWhere((job) => job.chatId === chatId && (!ids || ids.has(job.id)));
      previews.releaseChat(chatId);
      removeCopies(engine);
    },
    cancelAll() {
      for (const job of files.jobs.values()) {
        // The account may come back, and its outbox with it.
        const keeping = keepCopy(engine, job, true);
        const { release } = job;
        job.release = undefined;
        void keeping.then(release);
      }
      cancelWhere(() => true);
      previews.releaseAll();
    },
  };
}

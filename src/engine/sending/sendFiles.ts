/**
 * Sending files: shows the row at once, runs the delivery, and handles cancel and retry. What must
 * outlive the app is in the file's entry of the outbox, and the rest in its job.
 */
import { type ChatId, type MessageId, newMessageId } from '#/base/ids';
import { isWaiting } from '#/base/wait';
import type { OutgoingFile, SenderChoices } from '#/engine/liveChats.types';
import type { FileEntry, SendOwner } from '#/engine/queues.types';
import { inOrder, withMessages } from '#/engine/rows';
import type { Engine, FileSending } from '#/engine/types';
import { t } from '#/i18n/t';
import { linkSignals } from '#/net/http/linkedSignal';
import { deliverFile, type FileOutcome } from './deliverFile';
import {
  addFile,
  fileEntries,
  fileEntryOf,
  keepCopy,
  removeCopies,
  removeFile,
  restoreFiles,
  saveFile,
} from './fileEntries';
import {
  captionProblem,
  type FileJob,
  fileRow,
  localPreview,
  sizeProblem,
  uploadCancelled,
} from './fileJobs';
import { outboxMessage } from './outboxMessage';
import { markSent, setSendStatus, showOwn } from './ownRows';
import { createPreviewUrls, type PreviewRef, type PreviewUrls } from './previewUrls';
import { createSendOrder, type SendOrder } from './sendOrder';
import { isWaitingEntry, recordOutcome } from './textRuns';
import { uploadProgress } from './uploadProgress';

interface Files {
  readonly engine: Engine;
  /** By message id. */
  readonly jobs: Map<MessageId, FileJob>;
  readonly previews: PreviewUrls;
  readonly takeTurn: SendOrder;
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

/** Copies a source that may disappear, because a retry needs the file. */
async function keepSource({ engine, jobs }: Files, job: FileJob) {
  const { keep, chatId, id } = job;
  job.keep = undefined;
  try {
    const copy = await keep?.();
    if (!copy || jobs.get(id) !== job) return;
    job.body = copy.body;
    const { preview } = copy;
    if (!preview) return;
    engine.changeMessage(chatId, id, (row) => (row.preview ? { ...row, preview } : row));
  } catch {
    if (jobs.get(id) === job) engine.notice(t('shared.file.sourceGone'));
  }
}

function onSent(files: Files, job: FileJob, seq: number, mediaId?: string) {
  const { engine, previews } = files;
  removeJob(files, job);
  void removeFile(engine, job.id);
  // The copy in the store is being removed.
  engine.changeMessage(job.chatId, job.id, (row) => (row.mediaId ? { ...row, mediaId } : row));
  markSent(engine, job.chatId, job.id, seq);
  for (const old of previews.sent(job.id)) dropPreview(files, old);
  engine.kickPass(job.chatId);
}

function onRefused(files: Files, job: FileJob, notice: string) {
  const { engine } = files;
  engine.notice(notice);
  setSendStatus(engine, job.chatId, [job.id], 'failed', true);
  removeJob(files, job);
  engine.queues.outbox.reject(job.id).catch(() => {
    // Without the mark it is refused once more after a restart.
  });
}

/** A chat that can't be cleared gets its unsent messages back, and they still need their files. */
async function onCancelled(files: Files, job: FileJob, owner: SendOwner) {
  await files.engine.parts.holds.untilReleased(job.chatId);
  if (owner.valid() && !fileEntryOf(files.engine, job.id)) removeJob(files, job);
}

async function onEnded(files: Files, job: FileJob, owner: SendOwner, outcome: FileOutcome) {
  const { engine } = files;
  const { id, chatId } = job;
  if (outcome.kind === 'sent') onSent(files, job, outcome.seq, outcome.mediaId);
  else if (outcome.kind === 'refused') onRefused(files, job, outcome.notice);
  else if (outcome.kind === 'cancelled') await onCancelled(files, job, owner);
  else {
    recordOutcome({ engine, chatId, owner, outbox: engine.queues.outbox }, id, outcome.kind);
    if (!fileEntryOf(engine, id)?.isKept) await keepSource(files, job);
    await keepCopy(engine, job);
  }
}

async function runJob(files: Files, job: FileJob) {
  const { engine } = files;
  const { id, chatId } = job;
  const owner = engine.sendOwner();
  const batch = fileEntryOf(engine, id)?.file.batch;
  if (job.running || !owner.valid()) return;
  const link = linkSignals(owner.signal);
  job.running = link;
  job.turn = batch === undefined ? undefined : files.takeTurn(`${chatId} ${batch}`);
  engine.queues.outbox.mark(id, { state: 'sending' });
  setSendStatus(engine, chatId, [id], 'sending');
  const outcome = await deliverFile(engine, {
    job,
    owner,
    signal: link.signal,
    entry() {
      const entry = job.isCancelled || !owner.valid() ? undefined : fileEntryOf(engine, id);
      if (!entry) throw uploadCancelled();
      return entry;
    },
  });
  link.close();
  job.running = undefined;
  const ended = onEnded(files, job, owner, outcome);
  // Not before: the next file of the album looks at what has become of this one.
  job.turn?.done();
  await ended;
}

function cancelJob(files: Files, job: FileJob) {
  job.isCancelled = true;
  job.running?.abort(uploadCancelled());
  removeJob(files, job);
  job.turn?.done();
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
  const { body, release, keep, prepare } = file;
  const job: FileJob = { id, chatId, body, release, keep, prepare, isCancelled: false };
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
  const job = jobs.get(id) ?? { id, chatId, isCancelled: false };
  jobs.set(id, job);
  return job;
}

function retry(files: Files, id: MessageId): boolean {
  const entry = fileEntryOf(files.engine, id);
  if (!entry) return false;
  const job = jobOf(files, entry);
  if (job.running) return true;
  void saveFile(files.engine, id, { uploads: 0 });
  void runJob(files, job);
  return true;
}

/** The files that wait and could go out now, in the order in which they were given. */
function dueFiles({ engine, jobs }: Files): FileEntry[] {
  const { paused, knownChats } = engine.state;
  return fileEntries(engine).filter((entry) => {
    const isFree = isWaitingEntry(entry) && !isWaiting(entry.pause) && !jobs.get(entry.id)?.running;
    return isFree && !paused && knownChats.has(entry.chatId);
  });
}

export function createFileSending(engine: Engine): FileSending {
  const previews = createPreviewUrls();
  const files: Files = { engine, jobs: new Map(), previews, takeTurn: createSendOrder() };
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
    startDue() {
      for (const entry of dueFiles(files)) void runJob(files, jobOf(files, entry));
    },
    keepAll() {
      for (const job of files.jobs.values()) void keepCopy(engine, job);
    },
    discard(id) {
      cancelWhere((job) => job.id === id);
      previews.release(id);
      removeCopies(engine);
    },
    releaseSent(ids) {
      for (const job of files.jobs.values()) {
        if (ids.has(job.id) && !job.running) removeJob(files, job);
      }
      removeCopies(engine);
    },
    releaseChat(chatId, ids) {
      cancelWhere((job) => job.chatId === chatId && (!ids || ids.has(job.id)));
      previews.releaseChat(chatId);
      removeCopies(engine);
    },
    cancelAll() {
      for (const job of files.jobs.values()) {
        const { release } = job;
        job.release = undefined;
        // The account may come back, and its outbox with it.
        void keepCopy(engine, job).then(release);
      }
      cancelWhere(() => true);
      previews.releaseAll();
    },
  };
}

/**
 * Sending files: shows the row at once, runs the delivery, and handles cancel and retry.
 * Jobs live in memory only, so an unsent file is lost when the app is killed.
 */
import { type ChatId, type MessageId, newMessageId } from '#/base/ids';
import type { OutgoingFile, SenderChoices } from '#/engine/liveChats.types';
import type { Engine, FileSending } from '#/engine/types';
import { t } from '#/i18n/t';
import { linkSignals } from '#/net/http/linkedSignal';
import { deliverFile } from './deliverFile';
import {
  captionProblem,
  type FileJob,
  fileRow,
  localPreview,
  sizeProblem,
  uploadCancelled,
} from './fileJobs';
import { markSent, setSendStatus, showOwn } from './ownRows';
import { createPreviewUrls, type PreviewRef, type PreviewUrls } from './previewUrls';
import { createSendOrder, type SendOrder } from './sendOrder';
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

function onSent(files: Files, job: FileJob, seq: number) {
  removeJob(files, job);
  markSent(files.engine, job.chatId, job.id, seq);
  for (const old of files.previews.sent(job.id)) dropPreview(files, old);
  files.engine.kickPass(job.chatId);
}

function onRefused(files: Files, job: FileJob, notice: string) {
  files.engine.notice(notice);
  setSendStatus(files.engine, job.chatId, [job.id], 'failed', true);
  removeJob(files, job);
}

async function onFailed(files: Files, job: FileJob) {
  const { engine } = files;
  setSendStatus(engine, job.chatId, [job.id], 'failed');
  if (!job.isPosted) return keepSource(files, job);
  // The server may have the message already. From here on it is resent like a text.
  removeJob(files, job);
  engine.queues.outbox.mark(job.id, { state: undefined });
}

async function runJob(files: Files, job: FileJob) {
  const owner = files.engine.sendOwner();
  if (job.isCancelled || job.running || !owner.valid()) return;
  const link = linkSignals(owner.signal);
  job.running = link;
  const check = () => {
    if (job.isCancelled) throw uploadCancelled();
    owner.check();
  };
  const outcome = await deliverFile(files.engine, { job, owner, signal: link.signal, check });
  link.close();
  job.running = undefined;
  job.turn?.done();
  if (outcome.kind === 'sent') onSent(files, job, outcome.seq);
  if (job.isCancelled) return;
  if (outcome.kind === 'refused') onRefused(files, job, outcome.notice);
  else if (outcome.kind === 'failed') await onFailed(files, job);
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
  showOwn(engine, chatId, preview ? { ...row, preview } : row);
  const { body, type, size, release, keep, prepare, batch } = file;
  const source = { name: row.fileName!, body, type, size, release, keep, prepare };
  const turn = batch === undefined ? undefined : files.takeTurn(`${chatId} ${batch}`);
  const job: FileJob = { ...source, chatId, id, caption, choices, turn, isCancelled: false };
  files.jobs.set(id, job);
  void runJob(files, job);
  return true;
}

function cancelUpload(files: Files, chatId: ChatId, id: MessageId): boolean {
  const job = files.jobs.get(id);
  if (!job || job.uploaded) return false;
  cancelJob(files, job);
  files.engine.changeChat(chatId, (row) => ({
    ...row,
    messages: row.messages.filter((message) => message.id !== id),
  }));
  files.previews.release(id);
  return true;
}

function retry(files: Files, chatId: ChatId, id: MessageId): boolean {
  const job = files.jobs.get(id);
  if (job && !job.running) {
    setSendStatus(files.engine, chatId, [id], 'sending');
    void runJob(files, job);
  }
  return job !== undefined;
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
    retry: (chatId, id) => retry(files, chatId, id),
    discard(id) {
      cancelWhere((job) => job.id === id);
      previews.release(id);
    },
    releasePreview: previews.release,
    releaseChat(chatId, ids) {
      cancelWhere((job) => job.chatId === chatId && (!ids || ids.has(job.id)));
      previews.releaseChat(chatId);
    },
    cancelAll() {
      cancelWhere(() => true);
      previews.releaseAll();
    },
  };
}

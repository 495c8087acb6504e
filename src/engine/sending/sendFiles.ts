/**
 * Files on their way out. They live in memory only; what one attempt has sealed and uploaded serves
 * the next, but an upload goes out only in the kind of chat that it was made for: sealed in
 * encrypted ones, plain in the others.
 */
import { ApiError } from '#/base/errors';
import { newMessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { E2EEError } from '#/crypto/E2EEError';
import { encodeFilePayload } from '#/crypto/filePayload';
import { openFile, sealFile } from '#/crypto/sealedFile';
import { notSynced } from '#/engine/chatErrors';
import type { SendOwner } from '#/engine/queues.types';
import type { Engine, FileSending, UnsentMessage } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation, KeptMessage } from '#/model/records';
import { linkSignals } from '#/net/http/linkedSignal';
import { bytesOf } from '#/net/media/uploads';
import type { UploadBody } from '#/net/types';
import {
  captionProblem,
  type FileJob,
  fileRow,
  makePreview,
  sizeProblem,
  uploadCancelled,
} from './fileJobs';
import { createQueue } from './jobQueue';
import { createPreviewUrls } from './previewUrls';
import { createSendOrder } from './sendOrder';
import { mentionsIn } from './sendText';
import { uploadProgress } from './uploadProgress';

const ATTEMPTS = 4;

/** Of the whole app. */
const uploads = createQueue(3);

/** One delivery of one file. */
interface Delivery {
  readonly owner: SendOwner;
  readonly signal: AbortSignal;
  /** Throws once the file was cancelled or the account changed. */
  check(): void;
}

async function upload(job: FileJob, data: UploadBody, name: string, delivery: Delivery) {
  const { id, chatId } = job;
  const { owner, signal, check } = delivery;
  uploadProgress.start(id);
  try {
    const media = await uploads.run(async () => {
      check();
      return owner.api.upload(chatId, data, name, signal, (sent, total) =>
        uploadProgress.report(id, sent, total),
      );
    }, signal);
    return media.id;
  } finally {
    uploadProgress.end(id);
  }
}

async function uploadSealed(job: FileJob, delivery: Delivery) {
  if (!job.sealed) {
    const bytes = await bytesOf(job.body);
    delivery.check();
    job.sealed = sealFile(bytes);
  }
  // The server learns neither the name nor the type.
  return upload(job, job.sealed.data, 'blob', delivery);
}

/** Again only when an earlier upload no longer fits the chat. */
async function uploadOnce(job: FileJob, isSealed: boolean, delivery: Delivery) {
  if (job.uploaded?.isSealed === isSealed) return;
  job.uploaded = undefined;
  const mediaId = isSealed
    ? await uploadSealed(job, delivery)
    : await upload(job, job.body, job.name, delivery);
  delivery.check();
  job.uploaded = { mediaId, isSealed };
}

/** The source may be gone by now; that must not make a sent message fail. */
const contentOf = ({ body, sealed, uploaded }: FileJob, { api }: SendOwner) =>
  bytesOf(body).catch(() =>
    uploaded?.isSealed && sealed
      ? openFile(sealed.data, sealed.key)
      : api.mediaRaw(uploaded!.mediaId),
  );

export function createFileSending(engine: Engine): FileSending {
  /** By message id. */
  const jobs = new Map<string, FileJob>();
  const previews = createPreviewUrls();
  const takeTurn = createSendOrder();

  function dropPreview(chatId: string, id: string) {
    engine.changeMessage(chatId, id, (row) => {
      const { preview, ...rest } = row;
      return preview === undefined ? row : rest;
    });
    previews.release(id);
  }

  /** Nobody else keeps the key for us: should the app end now, the next start posts it again. */
  async function writeDown(job: FileJob, message: UnsentMessage) {
    const { outbox } = engine.queues;
    const createdAt = new Date().toISOString();
    const afterSeq = engine.parts.texts.lastSeqOf(job.chatId);
    try {
      await outbox?.add({ ...message, id: job.id, afterSeq, createdAt });
      job.posted = outbox && message;
    } catch {
      // It goes out all the same.
    }
  }

  async function post(job: FileJob, chat: Conversation, owner: SendOwner) {
    const { id, caption, replyTo, forwarded, name, type: mime, size } = job;
    const { mediaId } = job.uploaded!;
    if (!chat.e2ee) {
      const mentions = mentionsIn(chat, caption, engine.input.meId!, forwarded);
      return owner.api.send(chat.id, id, caption, replyTo, mediaId, forwarded, mentions);
    }
    const { key } = job.sealed!;
    const body = encodeFilePayload({ id: mediaId, key, name, mime, size, caption });
    const options = { replyTo, forwarded, mediaId };
    await writeDown(job, { chatId: chat.id, text: body, ...options });
    owner.check();
    const answer = await engine.parts.texts.sendSealedMessage(chat, id, body, owner, options);
    return answer.deleted ? answer : { ...answer, body, secure: true };
  }

  const forgetPosted = (id: string) => void engine.queues.outbox?.remove(id).catch(() => {});

  function finish(job: FileJob, seq: number) {
    const { chatId, id } = job;
    jobs.delete(id);
    job.release?.();
    forgetPosted(id);
    engine.parts.texts.markSent(chatId, id, seq);
    for (const old of previews.sent(id)) dropPreview(old.chatId, old.id);
    engine.kickPass();
  }

  /** The chat became encrypted after the file was chosen, and the file is too large for that. */
  function refuse(job: FileJob, notice: string) {
    engine.notice(notice);
    engine.parts.texts.setSendStatus(job.chatId, job.id, 'failed', true);
    jobs.delete(job.id);
    job.release?.();
  }

  async function attempt(job: FileJob, delivery: Delivery) {
    const { check } = delivery;
    const chat = engine.state.knownChats.get(job.chatId);
    if (!chat) throw notSynced();
    const isSealed = Boolean(chat.e2ee);
    const problem = sizeProblem(job.size, isSealed);
    if (problem) {
      refuse(job, problem);
      return;
    }
    await uploadOnce(job, isSealed, delivery);
    await job.turn?.ready;
    check();
    // The chat may have become encrypted meanwhile: then the next attempt starts over.
    const now = engine.state.knownChats.get(job.chatId);
    if (!now || Boolean(now.e2ee) !== isSealed) throw notSynced();
    const answer: KeptMessage = await post(job, now, delivery.owner);
    check();
    await engine.parts.texts.keepOwnCopy(job.chatId, answer, check, async () => ({
      bytes: await contentOf(job, delivery.owner),
      mime: isSealed ? job.type : answer.media?.mime || job.type,
    }));
    check();
    finish(job, answer.seq);
  }

  /** How long to wait for the next attempt; nothing when there is none. */
  function delayAfter(job: FileJob, error: unknown, n: number): number | undefined {
    if (error instanceof E2EEError) engine.input.onE2EEError?.(error, job.chatId);
    if (error instanceof ApiError && error.status === 400) {
      // The server may have dropped the upload: the next try sends it again.
      job.uploaded = undefined;
      job.posted = undefined;
      forgetPosted(job.id);
      return undefined;
    }
    const isTooPlain = error instanceof ApiError && error.code === 'e2ee_required';
    if (isTooPlain) engine.kickPass();
    const cause = isTooPlain ? notSynced() : error;
    const delay = engine.parts.texts.retryDelay(cause, n, job.id);
    return n < ATTEMPTS - 1 ? delay : undefined;
  }

  /** False when the file is still here and was not sent. */
  async function deliver(job: FileJob, delivery: Delivery): Promise<boolean> {
    const { owner, signal } = delivery;
    const isOver = () => job.isCancelled || !owner.valid();
    for (let n = 0; n < ATTEMPTS; n++) {
      try {
        if (!(await engine.parts.texts.waitHeld(owner, job.id, signal))) return isOver();
        delivery.check();
        await attempt(job, delivery);
        return true;
      } catch (error) {
        if (isOver()) return true;
        const delay = delayAfter(job, error, n);
        if (delay === undefined) return false;
        await sleep(delay, signal).catch(() => {});
        if (isOver()) return true;
      }
    }
    return false;
  }

  /** Before the source goes: a later try needs the file. */
  async function keepSource(job: FileJob) {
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

  /** The server may have it already. From here on it is sent like a text. */
  function handOver(job: FileJob, message: UnsentMessage) {
    jobs.delete(job.id);
    job.release?.();
    engine.state.unsentRetry.set(job.id, message);
    engine.state.resendDue = true;
  }

  async function run(job: FileJob) {
    const owner = engine.sendOwner();
    if (job.isCancelled || job.running || !owner.valid()) return;
    const link = linkSignals(owner.signal);
    job.running = link;
    const check = () => {
      if (job.isCancelled) throw uploadCancelled();
      owner.check();
    };
    const isSettled = await deliver(job, { owner, signal: link.signal, check });
    link.close();
    job.running = undefined;
    job.turn?.done();
    if (isSettled) return;
    engine.parts.texts.setSendStatus(job.chatId, job.id, 'failed');
    if (job.posted) handOver(job, job.posted);
    else await keepSource(job);
  }

  function end(job: FileJob) {
    job.isCancelled = true;
    jobs.delete(job.id);
    job.running?.abort(uploadCancelled());
    job.release?.();
    job.turn?.done();
    uploadProgress.end(job.id);
    engine.parts.texts.dropHold(job.id);
  }

  const sendFile: FileSending['sendFile'] = (chatId, file, caption = '', options = {}) => {
    const isEncrypted = Boolean(engine.state.knownChats.get(chatId)?.e2ee);
    const problem = captionProblem(caption) ?? sizeProblem(file.size, isEncrypted);
    if (problem) {
      engine.notice(problem);
      file.release?.();
      return false;
    }
    const id = newMessageId();
    const row = fileRow(id, file, caption, options);
    const made = row.preview ? undefined : makePreview(row, file);
    if (made) previews.add(chatId, id, made, file.size);
    engine.parts.texts.showOwn(chatId, made ? { ...row, preview: made } : row);
    const { body, type, size, release, keep, batch } = file;
    const job: FileJob = {
      ...options,
      chatId,
      id,
      name: row.fileName!,
      type,
      size,
      caption,
      body,
      release,
      keep,
      turn: batch === undefined ? undefined : takeTurn(`${chatId} ${batch}`),
      isCancelled: false,
    };
    jobs.set(id, job);
    void run(job);
    return true;
  };

  return {
    sendFile,
    cancelUpload(chatId, id) {
      const job = jobs.get(id);
      if (!job || job.uploaded) return false;
      end(job);
      engine.changeChat(chatId, (row) => ({
        ...row,
        messages: row.messages.filter((message) => message.id !== id),
      }));
      previews.release(id);
      return true;
    },
    retry(chatId, id) {
      const job = jobs.get(id);
      if (!job) return false;
      if (!job.running) {
        engine.parts.texts.setSendStatus(chatId, id, 'sending');
        void run(job);
      }
      return true;
    },
    discard(id) {
      const job = jobs.get(id);
      if (job) end(job);
      previews.release(id);
    },
    releasePreview: previews.release,
    releaseChat(chatId) {
      for (const job of [...jobs.values()]) {
        if (job.chatId === chatId && !job.uploaded) end(job);
      }
      previews.releaseChat(chatId);
    },
    cancelAll() {
      for (const job of [...jobs.values()]) end(job);
      previews.releaseAll();
    },
  };
}

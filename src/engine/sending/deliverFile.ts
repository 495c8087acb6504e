/**
 * Delivers one file: prepares it, then uploads it, posts its message and stores the own copy in up to
 * four attempts.
 */
import { ApiError } from '#/base/errors';
import type { MessageId } from '#/base/ids';
import { E2EEError } from '#/crypto/E2EEError';
import { encodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import { NotSynced } from '#/engine/chatErrors';
import type { OutgoingText } from '#/engine/queues.types';
import { sendTarget, untilPinIsRead } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation } from '#/model/records';
import { bytesOf } from '#/net/media/uploads';
import { type FileDelivery, type FileJob, sizeProblem } from './fileJobs';
import { keepOwnCopy } from './ownCopy';
import { lastSeqOf } from './ownRows';
import { asNotSynced, mentionsIn, sendSealedMessage } from './postMessage';
import { prepareOnce } from './prepareFile';
import { uploadOnce } from './uploadFile';

const ATTEMPTS = 4;

export type FileOutcome =
  | { kind: 'sent'; seq: number }
  /** The chat became encrypted after the file was chosen, and the file is too large for that. */
  | { kind: 'refused'; notice: string }
  /** The user can retry it. */
  | { kind: 'failed' }
  /** The upload was cancelled, or the account has changed. */
  | { kind: 'cancelled' };

/** The source may be gone by now, which must not make an accepted message fail. */
const contentOf = ({ job: { body, sealed, uploaded }, owner }: FileDelivery) =>
  bytesOf(body).catch(() =>
    uploaded?.isSealed && sealed
      ? openFile(sealed.data, sealed.key)
      : owner.api.mediaRaw(uploaded!.mediaId),
  );

/** Only this device has the file's key. If the app is killed now, the next start posts it again. */
async function addToOutbox(engine: Engine, job: FileJob, message: OutgoingText) {
  const createdAt = new Date().toISOString();
  const afterSeq = lastSeqOf(engine, job.chatId);
  await engine.queues.outbox
    .add({ ...message, afterSeq, createdAt }, { state: 'held' })
    .catch(() => {
      // The message is sent anyway, and saved later if that fails.
    });
  job.isPosted = true;
}

function removeFromOutbox(engine: Engine, id: MessageId) {
  engine.queues.outbox.remove(id).catch(() => {
    // The leftover entry is posted after a restart; the server ignores a repeat or refuses it again.
  });
}

async function post(engine: Engine, { job, owner }: FileDelivery, chat: Conversation) {
  const { id, chatId, caption, choices, name, type: mime, size } = job;
  const { mediaId } = job.uploaded!;
  if (!chat.e2ee) {
    const { replyTo, forwarded } = choices;
    const mentions = mentionsIn(chat, caption, engine.input.meId!, forwarded);
    return owner.api.send(chatId, id, caption, replyTo, mediaId, forwarded, mentions);
  }
  const text = encodeFilePayload({ id: mediaId, key: job.sealed!.key, name, mime, size, caption });
  const message = { ...choices, id, chatId, text, mediaId };
  await addToOutbox(engine, job, message);
  return sendSealedMessage(engine, chat, message, owner);
}

async function attempt(engine: Engine, delivery: FileDelivery): Promise<FileOutcome> {
  const { job, owner, check } = delivery;
  const before = sendTarget(engine, job.chatId);
  if (!before) throw new NotSynced();
  const isSealed = Boolean(before.e2ee);
  const notice = sizeProblem(job.size, isSealed);
  if (notice) return { kind: 'refused', notice };
  await uploadOnce(delivery, isSealed);
  await job.turn?.ready;
  await engine.parts.holds.untilReleased(job.chatId);
  check();
  // If the chat became encrypted during the upload, the next attempt starts over.
  const chat = sendTarget(engine, job.chatId);
  if (!chat || Boolean(chat.e2ee) !== isSealed) throw new NotSynced();
  const answer = await post(engine, delivery, chat);
  // Also for a file that was cancelled during its post: only this device can open its own sealed copy.
  owner.check();
  await keepOwnCopy(engine, job.chatId, answer, owner.check, async () => ({
    bytes: await contentOf(delivery),
    mime: isSealed ? job.type : answer.media?.mime || job.type,
  }));
  owner.check();
  removeFromOutbox(engine, job.id);
  return { kind: 'sent', seq: answer.seq };
}

/** Returns the delay before the next attempt, or undefined if retrying now is pointless. */
function handleFailure(engine: Engine, job: FileJob, error: unknown, n: number) {
  if (error instanceof E2EEError) engine.input.onE2EEError?.(error, job.chatId);
  if (error instanceof ApiError && error.status === 400) {
    // The server may have dropped the upload, so a retry uploads the file again.
    job.uploaded = undefined;
    job.isPosted = false;
    removeFromOutbox(engine, job.id);
    return undefined;
  }
  return engine.parts.holds.retryDelay(asNotSynced(engine, error), n, job.id);
}

/** Never rejects. */
export async function deliverFile(engine: Engine, delivery: FileDelivery): Promise<FileOutcome> {
  const { job, owner, signal } = delivery;
  const isCancelled = () => job.isCancelled || !owner.valid();
  // A file that can't be prepared gets no attempt. Its row offers the user a retry.
  let delay = await prepareOnce(engine, delivery).then(
    (): number | undefined => 0,
    () => {
      if (!isCancelled()) engine.notice(t('shared.photo.failed'));
      return undefined;
    },
  );
  for (let n = 0; n < ATTEMPTS && delay !== undefined; n++) {
    try {
      if (!(await engine.parts.holds.waitHeld(owner, job.id, delay, signal))) break;
      await untilPinIsRead(engine, job.chatId, signal);
      delivery.check();
      return await attempt(engine, delivery);
    } catch (error) {
      if (isCancelled()) break;
      delay = handleFailure(engine, job, error, n);
    }
  }
  return { kind: isCancelled() ? 'cancelled' : 'failed' };
}

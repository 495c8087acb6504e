/**
 * Delivers one file: prepares it, then uploads it, posts its message and stores the own copy in up to
 * four attempts.
 */
import { ApiError } from '#/base/errors';
import { isWaiting } from '#/base/wait';
import { E2EEError } from '#/crypto/E2EEError';
import { encodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import { isStoreFailure, NotSynced } from '#/engine/chatErrors';
import type { FileEntry, SendOwner, UploadedFile } from '#/engine/queues.types';
import { sendTarget, untilPinIsRead } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation } from '#/model/records';
import { bytesOf } from '#/net/media/uploads';
import { choicesOf } from './choicesOf';
import type { DeliveryOutcome } from './deliverText';
import { fileEntries, saveFile } from './fileEntries';
import { type FileDelivery, sizeProblem } from './fileJobs';
import { keepOwnCopy } from './ownCopy';
import { asNotSynced, mentionsIn, sendSealedMessage } from './postMessage';
import { prepareOnce } from './prepareFile';
import { contentOf, FileStoppedError, uploadOnce } from './uploadFile';

const ATTEMPTS = 4;

export type FileOutcome =
  | { kind: 'sent'; seq: number; mediaId?: string }
  /** The chat became encrypted after the file was chosen, and the file is too large for that. */
  | { kind: 'refused'; notice: string }
  | { kind: Exclude<DeliveryOutcome, 'done'> }
  /** The message was cancelled or removed, or the account has changed. */
  | { kind: 'cancelled' };

/** The source may be gone by now, which must not make an accepted message fail. */
const sentContent = (
  engine: Engine,
  { job, owner }: FileDelivery,
  { mediaId, key }: UploadedFile,
) =>
  contentOf(engine, job)
    .then(bytesOf)
    .catch(async () => {
      const bytes = await owner.api.mediaRaw(mediaId);
      return key ? openFile(bytes, key) : bytes;
    });

async function postSealed(engine: Engine, owner: SendOwner, chat: Conversation, entry: FileEntry) {
  const { id, chatId, text: caption, file } = entry;
  const { mediaId, key } = file.uploaded!;
  const { name, type: mime, size } = file;
  const text = encodeFilePayload({ id: mediaId, key: key!, name, mime, size, caption });
  // Only this device has the key, and a restart must not upload the file again under another one.
  await engine.queues.outbox.save();
  return sendSealedMessage(engine, chat, { ...choicesOf(entry), id, chatId, text, mediaId }, owner);
}

async function post(engine: Engine, owner: SendOwner, chat: Conversation, entry: FileEntry) {
  if (chat.e2ee) return postSealed(engine, owner, chat, entry);
  const { id, chatId, text, replyTo, forwarded, file } = entry;
  const mentions = mentionsIn(chat, text, engine.input.meId!, forwarded);
  return owner.api.send(chatId, id, text, replyTo, file.uploaded!.mediaId, forwarded, mentions);
}

/** Left to the user, or only its own copy could not be stored. */
const isPassed = ({ state, rejected, pause }: FileEntry) =>
  state === 'left' || state === 'stopped' || rejected || isWaiting(pause);

/** An earlier file of the album could not reach the server in its turn, and is to be posted first. */
function isTooEarly(engine: Engine, { id, chatId, file: { batch } }: FileEntry): boolean {
  if (batch === undefined) return false;
  const album = fileEntries(engine).filter(
    (entry) => entry.chatId === chatId && entry.file.batch === batch,
  );
  return album.find((entry) => entry.id === id || !isPassed(entry))?.id !== id;
}

async function attempt(engine: Engine, delivery: FileDelivery): Promise<FileOutcome> {
  const { job, owner } = delivery;
  const before = sendTarget(engine, job.chatId);
  if (!before) throw new NotSynced();
  const isSealed = Boolean(before.e2ee);
  const notice = sizeProblem(delivery.entry().file.size, isSealed);
  if (notice) return { kind: 'refused', notice };
  await uploadOnce(engine, delivery, isSealed);
  await job.turn?.ready;
  await engine.parts.holds.untilReleased(job.chatId);
  const entry = delivery.entry();
  if (isTooEarly(engine, entry)) return { kind: 'unreachable' };
  // If the chat became encrypted during the upload, the next attempt starts over.
  const chat = sendTarget(engine, job.chatId);
  if (!chat || Boolean(chat.e2ee) !== isSealed) throw new NotSynced();
  const answer = await post(engine, owner, chat, entry);
  // Also for a file that was cancelled during its post: only this device can open its own sealed copy.
  owner.check();
  await keepOwnCopy(engine, job.chatId, answer, owner.check, async () => ({
    bytes: await sentContent(engine, delivery, entry.file.uploaded!),
    mime: isSealed ? entry.file.type : answer.media?.mime || entry.file.type,
  }));
  owner.check();
  return { kind: 'sent', seq: answer.seq, mediaId: answer.media?.id };
}

/** Returns the delay before the next attempt, or undefined if retrying now is pointless. */
async function handleFailure(engine: Engine, delivery: FileDelivery, error: unknown, n: number) {
  const { id, chatId } = delivery.job;
  if (error instanceof E2EEError) engine.input.onE2EEError?.(error, chatId);
  if (error instanceof ApiError && error.status === 400) {
    // The server may have dropped the upload, so a retry uploads the file again.
    await saveFile(engine, id, { uploaded: undefined });
    return undefined;
  }
  return engine.parts.holds.retryDelay(asNotSynced(engine, error), n, id);
}

function isOver({ entry }: FileDelivery) {
  try {
    entry();
    return false;
  } catch {
    return true;
  }
}

/** Never rejects. */
export async function deliverFile(engine: Engine, delivery: FileDelivery): Promise<FileOutcome> {
  const { job, owner, signal } = delivery;
  // A file that can't be prepared gets no attempt. Its row offers the user a retry.
  try {
    await prepareOnce(engine, delivery);
  } catch {
    if (isOver(delivery)) return { kind: 'cancelled' };
    engine.notice(t('shared.photo.failed'));
    return { kind: 'stopped' };
  }
  let delay = 0;
  let kind: 'unreachable' | 'unstored' = 'unreachable';
  for (let n = 0; n < ATTEMPTS; n++) {
    try {
      if (!(await engine.parts.holds.waitHeld(owner, job.id, delay, signal))) {
        return { kind: 'failed' };
      }
      await untilPinIsRead(engine, job.chatId, signal);
      delivery.entry();
      return await attempt(engine, delivery);
    } catch (error) {
      if (isOver(delivery)) return { kind: 'cancelled' };
      if (error instanceof FileStoppedError) {
        if (error.message) engine.notice(error.message);
        return { kind: 'stopped' };
      }
      const next = await handleFailure(engine, delivery, error, n);
      if (next === undefined) return { kind: 'failed' };
      delay = next;
      kind = isStoreFailure(error) ? 'unstored' : 'unreachable';
    }
  }
  return { kind };
}

/** One attempt to deliver a file: prepares it, uploads it, posts its message and stores the own copy. */
import { ApiError } from '#/base/errors';
import type { MessageId } from '#/base/ids';
import { encodeFilePayload } from '#/crypto/filePayload';
import { openFile } from '#/crypto/sealedFile';
import { NotSynced } from '#/engine/chatErrors';
import type { FileEntry, SendOwner, UploadedFile } from '#/engine/queues.types';
import { sendTarget } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import { choicesOf } from './choicesOf';
import { StoppedError } from './deliver';
import { readSource, saveFile } from './fileEntries';
import { type FileDelivery, sizeProblem } from './fileJobs';
import { handOverSoon } from './handOver';
import { keepOwnCopy } from './ownCopy';
import { mentionsIn, sendSealedMessage } from './postMessage';
import { prepareOnce } from './prepareFile';
import { contentOf, uploadOnce } from './uploadFile';

/** The source may be gone by now, which must not make an accepted message fail. */
const sentContent = (
  engine: Engine,
  { job, owner }: FileDelivery,
  { mediaId, key }: UploadedFile,
) =>
  handOverSoon(job)
    .then(() => contentOf(engine, job))
    .then(readSource)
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

/** The server may have dropped the upload, so a retry uploads the file again. */
async function dropUpload(engine: Engine, id: MessageId, error: unknown): Promise<never> {
  const isRefused = error instanceof ApiError && error.status === 400;
  if (isRefused) await saveFile(engine, id, { uploaded: undefined });
  throw error;
}

/** Resolves to undefined if an earlier file must be resent first. */
export async function attemptFile(
  engine: Engine,
  delivery: FileDelivery,
): Promise<KeptMessage | undefined> {
  const { job, owner } = delivery;
  await prepareOnce(engine, delivery);
  const before = sendTarget(engine, job.chatId);
  if (!before) throw new NotSynced();
  const isSealed = Boolean(before.e2ee);
  // The chat may have become encrypted after the file was chosen.
  const problem = sizeProblem(delivery.entry().file.size, isSealed);
  if (problem) throw new StoppedError(problem, true);
  await uploadOnce(engine, delivery, isSealed);
  if (!(await delivery.untilTurn())) return undefined;
  await engine.parts.holds.untilReleased(job.chatId);
  const entry = delivery.entry();
  // If the chat became encrypted during the upload, the next attempt starts over.
  const chat = sendTarget(engine, job.chatId);
  if (!chat || Boolean(chat.e2ee) !== isSealed) throw new NotSynced();
  const answer = await post(engine, owner, chat, entry).catch((error) =>
    dropUpload(engine, job.id, error),
  );
  // Also for a file that was cancelled during its post: only this device can open its own sealed copy.
  owner.check();
  await keepOwnCopy(engine, job.chatId, answer, owner.check, async () => ({
    bytes: await sentContent(engine, delivery, entry.file.uploaded!),
    mime: isSealed ? entry.file.type : answer.media?.mime || entry.file.type,
  }));
  owner.check();
  return answer;
}

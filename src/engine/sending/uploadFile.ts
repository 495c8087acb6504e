/**
 * Uploads the content of a file message. A later attempt reuses the upload, but only in the kind of
 * chat that it was made for: sealed in encrypted chats, plain in the others.
 */
import { isTransient, NetworkError } from '#/base/errors';
import { sealFile } from '#/crypto/sealedFile';
import { storeFailed } from '#/engine/chatErrors';
import type { UploadedFile } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { UploadBody } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import { StoppedError } from './deliver';
import { readSource, saveFile } from './fileEntries';
import type { FileDelivery, FileJob } from './fileJobs';
import { untilHandedOver } from './handOver';
import { createQueue } from './jobQueue';
import { uploadProgress } from './uploadProgress';

/** Shared by the whole app. */
const uploads = createQueue(3);
/** Files that are uploaded from memory, which has room for one large one. */
const fromMemory = createQueue(1);
/** More than the longest voice message has, which must not wait for a video. */
const LARGE_BYTES = 2.5 * 1024 * 1024;

/** An upload costs data however it ends. Further ones are left to the user. */
const MOST_UPLOADS = 4;

/** Another app may have withdrawn its file. */
const isReadable = (body: UploadBody) => !('uri' in body) || cacheFiles.info(body.uri) !== null;

/** The original where possible, because the phone can upload it without reading it into memory. */
export async function contentOf({ queues }: Engine, { id, body }: FileJob): Promise<UploadBody> {
  const kept =
    body && isReadable(body) ? undefined : await queues.keptFiles?.read(id).catch(storeFailed);
  const content = kept ?? body;
  if (!content) throw new StoppedError(t('shared.file.sourceGone'));
  return content;
}

const isReachable = ({ input }: Engine, { job, owner }: FileDelivery) =>
  input.api.conversation(job.chatId, owner.signal).then(
    () => true,
    (error) => !isTransient(error),
  );

/**
 * Counts the upload before the file is even read, because the app may end in either, again and again.
 * Only the first one begins without an answer from the server, so that waiting for a connection uses up
 * none.
 */
async function countUpload(engine: Engine, delivery: FileDelivery) {
  const { uploads: before } = delivery.entry().file;
  if (before >= MOST_UPLOADS) throw new StoppedError();
  if (before > 0 && !(await isReachable(engine, delivery))) throw new NetworkError();
  await saveFile(engine, delivery.job.id, { uploads: before + 1 });
}

async function upload(
  engine: Engine,
  delivery: FileDelivery,
  isSealed: boolean,
): Promise<UploadedFile> {
  const { job, owner, signal } = delivery;
  const { file } = delivery.entry();
  await countUpload(engine, delivery);
  const content = await contentOf(engine, job).catch(async (error) => {
    // Nothing was uploaded.
    await saveFile(engine, job.id, { uploads: file.uploads });
    throw error;
  });
  const sealed = isSealed ? sealFile(await readSource(content)) : undefined;
  // The server learns neither the name nor the type.
  const [data, name] = sealed ? [sealed.data, 'blob'] : [content, file.name];
  delivery.entry();
  const media = await owner.api.upload(job.chatId, data, name, signal, (sent, total) =>
    uploadProgress.report(job.id, sent, total),
  );
  return { mediaId: media.id, ...(sealed && { key: sealed.key }) };
}

/** Does nothing if an earlier attempt has uploaded the file in the same form. */
export async function uploadOnce(engine: Engine, delivery: FileDelivery, isSealed: boolean) {
  const { job, signal } = delivery;
  const { uploaded, size } = delivery.entry().file;
  if (uploaded && Boolean(uploaded.key) === isSealed) return;
  const run = () => uploads.run(() => upload(engine, delivery, isSealed), signal);
  const isInMemory = isSealed || !job.body || !('uri' in job.body);
  uploadProgress.start(job.id);
  try {
    // Other uploads don't wait for the app that has the file.
    if (isSealed) await untilHandedOver(engine, delivery);
    const result = await (isInMemory && size > LARGE_BYTES ? fromMemory.run(run, signal) : run());
    delivery.entry();
    await saveFile(engine, job.id, { uploaded: result });
  } finally {
    uploadProgress.end(job.id);
  }
}

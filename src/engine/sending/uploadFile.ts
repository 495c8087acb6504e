/**
 * Uploads the content of a file message. A later attempt reuses the upload, but only in the kind of
 * chat that it was made for: sealed in encrypted chats, plain in the others.
 */
import { sealFile } from '#/crypto/sealedFile';
import { bytesOf } from '#/net/media/uploads';
import type { UploadBody } from '#/net/types';
import type { FileDelivery } from './fileJobs';
import { createQueue } from './jobQueue';
import { uploadProgress } from './uploadProgress';

/** Shared by the whole app. */
const uploads = createQueue(3);

async function upload({ job, owner, signal, check }: FileDelivery, data: UploadBody, name: string) {
  const { id, chatId } = job;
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

async function uploadSealed(delivery: FileDelivery) {
  const { job } = delivery;
  if (!job.sealed) {
    const bytes = await bytesOf(job.body);
    delivery.check();
    job.sealed = sealFile(bytes);
  }
  // The server learns neither the name nor the type.
  return upload(delivery, job.sealed.data, 'blob');
}

/** Does nothing if an earlier attempt has uploaded the file in the same form. */
export async function uploadOnce(delivery: FileDelivery, isSealed: boolean): Promise<void> {
  const { job } = delivery;
  if (job.uploaded?.isSealed === isSealed) return;
  job.uploaded = undefined;
  const mediaId = await (isSealed ? uploadSealed(delivery) : upload(delivery, job.body, job.name));
  delivery.check();
  job.uploaded = { mediaId, isSealed };
}

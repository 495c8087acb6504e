/**
 * Makes what is sent in place of a picked photo. Photos take turns in the whole app, because each is
 * decoded into memory.
 */
import type { Engine } from '#/engine/types';
import { cleanFileName } from '#/model/text/cleanText';
import { type FileDelivery, fileContent } from './fileJobs';
import { createQueue } from './jobQueue';
import { uploadProgress } from './uploadProgress';

const preparations = createQueue(1);

/** Does nothing for a file that goes as it is, or that an earlier delivery has prepared. */
export async function prepareOnce(engine: Engine, delivery: FileDelivery): Promise<void> {
  const { job, signal, check } = delivery;
  const { id, chatId, caption, prepare } = job;
  if (!prepare) return;
  // From here on the user sees that the file is on its way, and can cancel it.
  uploadProgress.start(id);
  try {
    const { body, name, type, size, preview } = await preparations.run(prepare, signal);
    check();
    Object.assign(job, { body, name: cleanFileName(name), type, size });
    job.prepare = undefined;
    // It would bring the picked file back.
    job.keep = undefined;
    engine.changeMessage(chatId, id, (row) => ({
      ...row,
      ...fileContent(job, caption),
      ...(preview && { preview }),
    }));
  } finally {
    uploadProgress.end(id);
  }
}

/**
 * Makes what is sent in place of a picked photo. Photos take turns in the whole app, because each is
 * decoded into memory.
 */
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import { cleanFileName } from '#/model/text/cleanText';
import { StoppedError } from './deliver';
import { keepCopy, saveFile } from './fileEntries';
import { type FileDelivery, fileContent } from './fileJobs';
import { createQueue } from './jobQueue';
import { uploadProgress } from './uploadProgress';

const preparations = createQueue(1);

/** Does nothing for a file that goes as it is, or that an earlier delivery has prepared. */
export async function prepareOnce(engine: Engine, delivery: FileDelivery): Promise<void> {
  const { job, signal } = delivery;
  const { id, chatId, prepare } = job;
  if (!prepare) return;
  // From here on the user sees that the file is on its way, and can cancel it.
  uploadProgress.start(id);
  try {
    const { body, name, type, size, preview } = await preparations.run(prepare, signal);
    const { text } = delivery.entry();
    job.body = body;
    job.prepare = undefined;
    const ready = { name: cleanFileName(name), type, size };
    void saveFile(engine, id, ready);
    engine.changeMessage(chatId, id, (row) => ({
      ...row,
      ...fileContent(ready, text),
      ...(preview && { preview }),
    }));
    // The user has left the app meanwhile.
    if (engine.state.paused) void keepCopy(engine, job);
  } catch {
    // It gets no further attempt. Its row offers the user a retry.
    throw new StoppedError(t('shared.photo.failed'));
  } finally {
    uploadProgress.end(id);
  }
}

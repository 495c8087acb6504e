/**
 * Files of other apps. Such an app may take minutes to hand over its file, and may withdraw it later.
 * So it is asked once for a copy in the cache, which then takes the place of its file.
 */
import { failAfter } from '#/base/failAfter';
import type { UploadBody } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import { localAddresses } from '#/platform/localAddresses';
import { overwriteFile } from '#/store/overwriteFile';
import type { FileJob } from './fileJobs';

const DELIVERY_MS = 30_000;

export const isOfAnotherApp = (body?: UploadBody): body is { uri: string } =>
  body !== undefined && 'uri' in body && body.uri.startsWith('content:');

let lastCopy = 0;

async function copy(job: FileJob, { uri }: { uri: string }): Promise<void> {
  const path = `cache/qm-unsent-${Date.now().toString(36)}-${++lastCopy}`;
  const remove = async () => {
    overwriteFile(path);
    await cacheFiles.remove(path).catch(() => {
      // The next start of the app removes all files with such a name.
    });
  };
  // Not read directly: the phone does that on the thread that also starts all requests.
  const copying = cacheFiles.copy(uri, path);
  const { release } = job;
  job.release = () => {
    release?.();
    void copying.then(remove, remove);
  };
  try {
    const { uri: own, size } = await copying;
    // If the other app streams its file, the copy is empty.
    job.body = size > 0 ? { uri: own } : await localAddresses.read(uri);
  } catch {
    // Whoever reads the file itself finds out whether it is gone, or there was no room for the copy.
    await remove();
  }
}

/** Never rejects, and never resolves if the other app doesn't answer. */
export function handOver(job: FileJob): Promise<void> {
  if (isOfAnotherApp(job.body)) job.handedOver ??= copy(job, job.body);
  return job.handedOver ?? Promise.resolve();
}

/** For a delivery, which must end. What comes later is there for the next one. */
export const handOverSoon = (job: FileJob) =>
  failAfter(handOver(job), DELIVERY_MS, 'the other app did not answer');

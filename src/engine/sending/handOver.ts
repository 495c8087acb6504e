/**
 * Files of other apps. Such an app may take minutes to hand over its file, and may withdraw it later.
 * So it is asked once for a copy in the cache, which then takes the place of its file.
 */
import { failAfter } from '#/base/failAfter';
import { createListeners } from '#/base/listeners';
import { sleep } from '#/base/retry';
import type { Engine } from '#/engine/types';
import type { UploadBody } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import { localAddresses } from '#/platform/localAddresses';
import { overwriteFile } from '#/store/overwriteFile';
import type { FileDelivery, FileJob } from './fileJobs';

const SOON_MS = 30_000;
/** Once a file shows as failed, people pick it again, and it could arrive twice. */
const LONGEST_MS = 600_000;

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

/** For work that others wait for. What comes later is there for the next one. */
export const handOverSoon = (job: FileJob) =>
  failAfter(handOver(job), SOON_MS, 'the other app did not answer');

/** For a delivery, which shows as "sending" meanwhile. After a while, other files pass it. */
export async function untilHandedOver({ queues }: Engine, { job, signal }: FileDelivery) {
  const arrival = createListeners();
  let hasArrived = false;
  void handOver(job).then(() => {
    hasArrived = true;
    arrival.notify();
  });
  await sleep(SOON_MS, signal, arrival);
  if (hasArrived) return;
  queues.outbox.mark(job.id, { isLate: true });
  await sleep(LONGEST_MS, signal, arrival);
  // Later files wait for it again, so that an album which arrives at once keeps its order.
  queues.outbox.mark(job.id, { isLate: false });
  if (!hasArrived) throw new Error('the other app did not answer');
}

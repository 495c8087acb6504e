/**
 * Gets a published package onto the phone, through the system's download service where there is
 * one. It ends as "ready" only when the file matches the manifest.
 */
import { sleep } from '#/base/retry';
import type { AppUpdate } from '#/platform/appUpdate.types';
import {
  type FailureReason,
  failureReason,
  followDownload,
  percentOf,
  unlessThrown,
} from './followDownload';
import { apkFile, type PublishedBuild, publishedApkUrl } from './publishedBuild';
import { savedDownloadEntry, type UpdateStorage } from './updateMemory';

export type DownloadStep =
  | { step: 'offer' | 'checking' | 'ready' }
  | { step: 'downloading'; percent: number; system: boolean; waiting: boolean }
  | { step: 'failed'; why: 'download' | 'mismatch' | 'install'; reason?: FailureReason };

interface DownloadRun {
  latest: PublishedBuild;
  /** A system download from before the last restart. */
  savedId?: number;
  signal: AbortSignal;
  onStep(step: DownloadStep): void;
}

const RETRY_AFTER_MS = [2000, 5000];

class SystemDownloadFailed extends Error {
  constructor(readonly reason?: FailureReason) {
    super('system download failed');
  }
}

export function createPackageDownload(phone: AppUpdate, base: string, storage: UpdateStorage) {
  const { system } = phone;
  const saved = savedDownloadEntry(storage);
  let followedId: number | undefined;

  function dropSystemDownload(id = followedId) {
    if (!system) return;
    followedId = undefined;
    if (id !== undefined) unlessThrown(() => system.cancelDownload(id));
    saved.forget();
  }

  async function clearDownloads() {
    dropSystemDownload();
    await phone.clear().catch(() => {
      // A leftover is harmless, because every package is verified before it is used.
    });
  }

  async function matches(latest: PublishedBuild): Promise<boolean> {
    const name = apkFile(latest);
    if (phone.size(name) !== latest.size) return false;
    if ((await phone.sha256(name)) !== latest.sha256) return false;
    // The manifest isn't signed, so its digest could belong to another app.
    const { packageIdentity } = await import('./packageIdentity');
    const read = (from: number, length: number) => phone.read(name, from, length);
    const found = await packageIdentity({ size: latest.size, read });
    return found?.name === phone.packageName && found.build === latest.build;
  }

  /** False when the service can't be used. */
  async function downloadWithSystem({ latest, savedId, signal, onStep }: DownloadRun) {
    if (!system) return false;
    function follow(id: number) {
      followedId = id;
      saved.write({ id, build: latest.build });
      return id;
    }
    const url = publishedApkUrl(base, latest.build);
    const start = () => follow(system.startDownload(url, apkFile(latest)));
    const id = savedId === undefined ? unlessThrown(start) : follow(savedId);
    if (id === undefined) return false;
    const ended = await followDownload({
      id,
      signal,
      fallbackTotal: latest.size,
      status: system.downloadStatus,
      restart: start,
      onProgress: (percent, waiting) =>
        onStep({ step: 'downloading', percent, waiting, system: true }),
    });
    if (ended.end === 'failed') throw new SystemDownloadFailed(failureReason(ended.reason));
    onStep({ step: 'checking' });
    await system.take(ended.path, apkFile(latest));
    return true;
  }

  async function downloadInApp({ latest, signal, onStep }: DownloadRun) {
    const report = (bytes: number, waiting = false) =>
      onStep({
        step: 'downloading',
        percent: percentOf(bytes, latest.size),
        waiting,
        system: false,
      });
    const url = publishedApkUrl(base, latest.build);
    for (const waitMs of [...RETRY_AFTER_MS, undefined]) {
      report(0);
      try {
        return await phone.download(url, apkFile(latest), { signal, onProgress: report });
      } catch (error) {
        if (waitMs === undefined) throw error;
        report(0, true);
        await sleep(waitMs, signal);
      }
    }
  }

  async function fetchVerified(run: DownloadRun): Promise<DownloadStep> {
    if (await matches(run.latest)) return { step: 'ready' };
    if (run.savedId === undefined && !run.signal.aborted) await clearDownloads();
    if (run.signal.aborted) return { step: 'offer' };
    if (!(await downloadWithSystem(run))) await downloadInApp(run);
    run.onStep({ step: 'checking' });
    return (await matches(run.latest)) ? { step: 'ready' } : { step: 'failed', why: 'mismatch' };
  }

  return {
    dropSystemDownload,
    clearDownloads,
    /** Gives the last step, and never rejects. After an abort that step means nothing. */
    async download(run: DownloadRun): Promise<DownloadStep> {
      const last = await fetchVerified(run).catch((error): DownloadStep => {
        const reason = error instanceof SystemDownloadFailed ? error.reason : undefined;
        return { step: 'failed', why: 'download', reason };
      });
      // After an abort the files may belong to a newer download.
      if (run.signal.aborted) return last;
      if (last.step === 'ready') dropSystemDownload();
      else await clearDownloads();
      return last;
    },
    /** The system download of this build that was running when the app last ended. */
    async savedIdFor({ build }: PublishedBuild): Promise<number | undefined> {
      const found = system && (await saved.read());
      if (!system || !found || followedId !== undefined) return undefined;
      const status = unlessThrown(() => system.downloadStatus(found.id).status) ?? 'missing';
      if (found.build === build && status !== 'missing') return found.id;
      dropSystemDownload(found.id);
      return undefined;
    },
  };
}

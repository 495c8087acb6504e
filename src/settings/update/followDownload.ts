/** Follows a download of the system's service to its end, and restarts it when that may help. */
import { sleep } from '#/base/retry';
import type { DownloadStatus } from '#/platform/appUpdate.types';

export type FailureReason = 'space' | 'broken' | 'server';
export type DownloadEnd = { end: 'done'; path: string } | { end: 'failed'; reason: number };

export interface FollowOptions {
  id: number;
  /** Used while the service doesn't know the size. */
  fallbackTotal: number;
  signal: AbortSignal;
  status(id: number): DownloadStatus;
  /** Gives the new id. */
  restart(): number;
  onProgress(percent: number, isWaiting: boolean): void;
}

const RETRY_AFTER_MS = [2000, 5000, 10_000];
const POLL_MS = 500;
const MISSING: DownloadStatus = { status: 'missing', bytes: 0, total: -1, reason: 0, path: null };

/** The codes above 1000 are those of Android's download manager; the others are HTTP statuses. */
export function failureReason(code: number): FailureReason | undefined {
  if (code === 1006 || code === 1007) return 'space';
  if (code === 1004 || code === 1008) return 'broken';
  if (code === 1002 || code === 1005 || (code >= 400 && code <= 599)) return 'server';
  return undefined;
}

export const worthRetrying = (code: number) =>
  failureReason(code) !== 'space' && !(code >= 400 && code <= 499);

export function percentOf(bytes: number, total: number, fallbackTotal = 0): number {
  const whole = total > 0 ? total : fallbackTotal;
  // Multiplying first avoids rounding errors: 29 / 100 * 100 is just below 29.
  return bytes > 0 && whole > 0 ? Math.min(100, Math.floor((bytes * 100) / whole)) : 0;
}

/** The service's calls throw when it is disabled or has lost its state. */
export function unlessThrown<T>(call: () => T): T | undefined {
  try {
    return call();
  } catch {
    return undefined;
  }
}

/** Rejects when the signal aborts. */
export async function followDownload(options: FollowOptions): Promise<DownloadEnd> {
  const { fallbackTotal, signal, restart, onProgress } = options;
  const waits = [...RETRY_AFTER_MS];
  let wasMissing = false;
  for (let { id } = options; ; ) {
    const { status, bytes, total, reason, path } =
      unlessThrown(() => options.status(id)) ?? MISSING;
    const failed = { end: 'failed', reason: status === 'missing' ? 0 : reason } as const;
    if (status === 'done') return path ? { end: 'done', path } : failed;
    if (status === 'running' || status === 'paused') {
      onProgress(percentOf(bytes, total, fallbackTotal), status === 'paused');
      await sleep(POLL_MS, signal);
      continue;
    }
    if (status === 'missing') {
      if (wasMissing) return failed;
      wasMissing = true;
    } else {
      const waitMs = waits.shift();
      if (waitMs === undefined || !worthRetrying(reason)) return failed;
      onProgress(0, true);
      await sleep(waitMs, signal);
    }
    const next = unlessThrown(restart);
    if (next === undefined) return failed;
    id = next;
  }
}

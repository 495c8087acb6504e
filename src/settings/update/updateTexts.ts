/** What the update's card, its sheet and the settings menu say about each state. */
import { formatBytes } from '#/i18n/formats';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { DownloadStep } from './packageDownload';
import type { PublishedBuild } from './publishedBuild';
import type { UpdateState } from './updateStore';

/**
 * Holds the values of both `why` and `reason`, since `stepText` looks up either one here.
 */
const FAILURES = {
  mismatch: 'mob.update.badFile',
  install: 'mob.update.installFailed',
  download: 'mob.update.downloadFailed',
  space: 'mob.update.failedSpace',
  broken: 'mob.update.failedBroken',
  server: 'mob.update.failedServer',
} as const;

/**
 * Partial on purpose: "unknown", and "newer" without a `latest`, fall back to the note in
 * `statusText`.
 */
const RESULTS: Partial<Record<UpdateState['result'], TextKey>> = {
  current: 'mob.update.upToDate',
  failed: 'mob.update.checkFailed',
};

/** A build number is a name, so it gets no thousands separators. */
export const versionParams = ({ version, build }: PublishedBuild) => ({
  version,
  build: String(build),
});

/** Undefined unless a newer build is offered. */
export const availableText = ({ result, latest }: UpdateState) =>
  result === 'newer' && latest ? t('mob.update.available', versionParams(latest)) : undefined;

/**
 * `size` matters only for the offer and `mayInstall` only for a ready package; the other steps
 * ignore both.
 */
export function stepText(download: DownloadStep, size: number, mayInstall: boolean): string {
  switch (download.step) {
    case 'offer':
      return t('mob.update.offer', { size: formatBytes(size) });
    case 'downloading':
      return download.waiting
        ? t('mob.update.waiting')
        : t('mob.update.downloading', { percent: download.percent });
    case 'checking':
      return t('mob.update.checkingFile');
    case 'ready':
      return t(mayInstall ? 'mob.update.ready' : 'mob.update.needAllow');
    case 'failed':
      // The more specific `reason` wins. A failed system screen sets only `why: 'install'`, which
      // gives the install text.
      return t(FAILURES[download.reason ?? download.why]);
  }
}

/**
 * The first match decides: a running check hides everything else, then a missing offer, and only a
 * running download replaces the text about the available build.
 */
export function statusText(state: UpdateState): string {
  const { checking, result, download } = state;
  if (checking) return t('mob.update.looking');
  const available = availableText(state);
  if (!available) return t(RESULTS[result] ?? 'mob.update.autoNote');
  if (download.step !== 'downloading') return available;
  // The step is "downloading" here, so the 0 and the `true` are never read.
  const progress = stepText(download, 0, true);
  // A waiting download makes no progress, so the background note is left out.
  return download.system && !download.waiting
    ? `${progress} ${t('mob.update.background')}`
    : progress;
}

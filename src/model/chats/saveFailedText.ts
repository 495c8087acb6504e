/**
 * The text shown when the server refuses a change. The caller's text is used for every failure
 * except "too many changes", which says how long to wait.
 */
import { t } from '#/i18n/t';
import { refusalOf } from './refusals';

export function saveFailedText(error: unknown, fallback?: string): string {
  const { status, retryAfter } = refusalOf(error);
  if (status !== 429) return fallback ?? t('shared.copy.saveFailed');
  return retryAfter
    ? t('shared.copy.saveTooManyWait', { wait: waitText(retryAfter) })
    : t('shared.copy.saveTooMany');
}

/** Rounded up, so that nobody comes back too early. */
export const waitText = (seconds: number): string =>
  seconds >= 60
    ? t('shared.copy.waitMinutes', { n: Math.ceil(seconds / 60) })
    : t('shared.copy.waitSeconds', { n: Math.max(1, Math.ceil(seconds)) });

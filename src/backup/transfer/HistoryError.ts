/** The ways in which a history transfer fails, and their texts. */
import { BackupError, backupErrorText } from '#/backup/BackupError';
import { ApiError, isTransient } from '#/base/errors';
import { t } from '#/i18n/t';

/**
 * The keys double as the type of HistoryError.code. A new kind of failure starts with an entry
 * here, and the compiler then accepts it in the constructor.
 */
const TEXTS = {
  nothing: 'shared.historySend.errNothing',
  no_other_device: 'shared.historySend.errNoOtherDevice',
  limit: 'shared.historySend.errLimit',
  gone: 'shared.historySend.errGone',
} as const;

export class HistoryError extends Error {
  override name = 'HistoryError';

  constructor(readonly code: keyof typeof TEXTS) {
    super(`history: ${code}`);
  }
}

/**
 * Specific codes are tested before the status: a 404 with the code no_other_device gives that
 * error, while a 404 with an unlisted code gives 'gone'. Anything else passes through unchanged,
 * including a HistoryError, so converting twice does no harm.
 */
export function asHistoryError(error: unknown): unknown {
  if (!(error instanceof ApiError)) return error;
  if (error.code === 'no_other_device') return new HistoryError('no_other_device');
  if (error.code === 'history_limit' || error.code === 'too_large')
    return new HistoryError('limit');
  return error.status === 404 ? new HistoryError('gone') : error;
}

/**
 * Converts first, so callers can pass a raw ApiError. Errors that are neither kind get the general
 * text.
 */
export function historyErrorText(failure: unknown): string {
  const error = asHistoryError(failure);
  if (error instanceof HistoryError) return t(TEXTS[error.code]);
  return error instanceof BackupError ? backupErrorText(error) : t('shared.historySend.errFailed');
}

export const historyCanRetry = isTransient;

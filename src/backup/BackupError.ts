/** The ways in which writing or reading a backup is refused, and their texts. */
import { t } from '#/i18n/t';

const TEXTS = {
  bad_code: 'shared.backup.errBadCode',
  not_backup: 'shared.backup.errNotBackup',
  new_version: 'shared.backup.errNewVersion',
  wrong_code: 'shared.backup.errWrongCode',
  other_account: 'shared.backup.errOtherAccount',
  cancelled: 'shared.backup.errCancelled',
} as const;

export class BackupError extends Error {
  override name = 'BackupError';

  constructor(readonly code: keyof typeof TEXTS) {
    super(`backup: ${code}`);
  }
}

export const backupErrorText = (error: unknown): string =>
  t(error instanceof BackupError ? TEXTS[error.code] : 'shared.backup.errFailed');

/** An `AbortSignal`, or anything else with its flag. */
export interface Cancellation {
  readonly aborted: boolean;
}

export function checkCancelled(signal: Cancellation | undefined): void {
  if (signal?.aborted) throw new BackupError('cancelled');
}

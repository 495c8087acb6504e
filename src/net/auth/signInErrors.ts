/** Errors that stop a sign-in, and the texts that the sign-in screen shows for them. */
import { ApiError } from '#/base/errors';
import { t } from '#/i18n/t';

/** The code was right; the account has a password too. */
export class TwoStepRequired extends Error {
  override name = 'TwoStepRequired';

  constructor(readonly ticket: string) {
    super('two-step verification required');
  }
}

/** Returns no text for errors that the screen words itself. */
export function refusedAccountText(error: unknown): string | undefined {
  if (!(error instanceof ApiError)) return undefined;
  if (error.code === 'account_disabled') return t('shared.account.disabled');
  if (error.code === 'registration_closed') return t('shared.account.closed');
  return undefined;
}

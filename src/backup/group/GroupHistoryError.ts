/** The ways in which sharing or taking a group's history fails, and their texts. */
import { t } from '#/i18n/t';

/**
 * The keys are also the codes that the error's constructor accepts, so a new kind of failure
 * starts with an entry here.
 */
const TEXTS = {
  nothing: 'shared.historyGroup.errNothing',
  no_keys: 'shared.historyGroup.errNoKeys',
  key_changed: 'shared.historyGroup.errKeyChanged',
  refused: 'shared.historyGroup.errRefused',
  limit: 'shared.historyGroup.errLimit',
  gone: 'shared.historyGroup.errGone',
  unreadable: 'shared.historyGroup.errUnreadable',
} as const;

export class GroupHistoryError extends Error {
  override name = 'GroupHistoryError';

  constructor(readonly code: keyof typeof TEXTS) {
    super(`group history: ${code}`);
  }
}

/**
 * Anything that isn't a `GroupHistoryError`, such as a network failure, gets the general text.
 */
export const groupHistoryErrorText = (error: unknown): string =>
  t(error instanceof GroupHistoryError ? TEXTS[error.code] : 'shared.historyGroup.errFailed');

/** What it means, and what the user reads, when a request of a call fails for good. */
import { ApiError, hasNoMedia } from '#/base/errors';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { CallStatus } from '#/net/records';

export const isLiveStatus = (status?: CallStatus) => status === 'ringing' || status === 'accepted';

/** The server refuses a request because the call has ended. Its record tells how. */
export const isCallOver = (error: unknown): error is ApiError =>
  error instanceof ApiError && [404, 409, 410].includes(error.status);

const START_REFUSALS = new Map<string, TextKey>([
  ['busy', 'shared.call.busy'],
  ['rate_limited', 'shared.call.rateLimited'],
  ['callee_rate_limited', 'shared.call.rateLimited'],
  ['capacity', 'shared.call.capacity'],
]);

export function startError(error: unknown): { text: string; retry: boolean } {
  if (!(error instanceof ApiError)) return { text: t('shared.call.connectFailed'), retry: true };
  if (error.code === 'forbidden') return { text: t('shared.call.notAllowed'), retry: false };
  if (hasNoMedia(error)) return { text: t('shared.call.mediaUnavailable'), retry: false };
  const general = error.status === 401 ? 'shared.call.signInFirst' : 'shared.call.connectFailed';
  return { text: t(START_REFUSALS.get(error.code) ?? general), retry: true };
}

export function acceptRefusedText(groupCallRuns: boolean, code: string): string {
  if (code === 'busy') return t('shared.call.busy');
  return t(groupCallRuns ? 'shared.call.inviteExpired' : 'shared.call.alreadyEnded');
}

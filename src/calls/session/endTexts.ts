/** The text for each way in which a call can end. */
import { ApiError, hasNoMedia } from '#/base/errors';
import type { CallMedia } from '#/calls/types';
import { t } from '#/i18n/t';
import type { CallStatus } from '#/net/records';

export const isLiveStatus = (status?: CallStatus) => status === 'ringing' || status === 'accepted';

/** The server refuses a request because the call has ended. Its record tells how. */
export const isCallOver = (error: unknown): error is ApiError =>
  error instanceof ApiError && [404, 409, 410].includes(error.status);

/** The media of the call never connected. */
export const connectFailed = (reason?: string) =>
  reason === 'connect_failed' || reason === 'media_timeout';

export function endReason(status: CallStatus, isIncoming: boolean, reason?: string): string {
  if (status === 'declined') return t('shared.call.declined');
  if (status === 'cancelled') return t('shared.call.cancelled');
  if (status === 'missed')
    return t(isIncoming ? 'shared.call.missedIncoming' : 'shared.call.missed');
  return t(connectFailed(reason) ? 'shared.call.connectFailed' : 'shared.call.ended');
}

const START_REFUSALS = new Map([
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

export interface JoinEnd {
  reason: string;
  detail?: string;
  retry: boolean;
}

/** How a call ends whose media failed. Undefined while the media has not failed. */
export function joinEnd(status: CallMedia['status'], detail?: string): JoinEnd | undefined {
  if (status === 'unavailable') return { reason: t('shared.call.mediaUnavailable'), retry: false };
  if (status !== 'failed') return undefined;
  const reason = t('shared.call.connectFailed');
  return { reason, detail: detail === reason ? undefined : detail, retry: true };
}

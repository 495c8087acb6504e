/** The labels and error messages of the sign-in screen that depend on its state. */
import { ApiError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusedAccountText } from '#/net/auth/signInErrors';
import { channelOf, channelsOf, type SignInMessage, type SignInState } from './signInState';

const CHANNEL_NAMES = new Map([
  ['whatsapp', 'WhatsApp'],
  ['telegram', 'Telegram'],
  ['sms', 'SMS'],
  ['email', 'Email'],
]);

/** A channel that this app doesn't know is shown under the server's name for it. */
export const channelName = (channel: string): string => CHANNEL_NAMES.get(channel) ?? channel;

export const notice = (key: TextKey): SignInMessage => ({ text: t(key), isFieldError: false });
export const fieldError = (key: TextKey): SignInMessage => ({ text: t(key), isFieldError: true });

export const badContact = ({ tab }: SignInState): SignInMessage =>
  fieldError(tab === 'phone' ? 'mob.auth.badNumber' : 'mob.auth.badEmail');

/** Why a request of the sign-in failed, and what to do about it. */
export function failureMessage(error: unknown, state: SignInState): SignInMessage {
  const refusal = refusedAccountText(error);
  if (refusal) return { text: refusal, isFieldError: false };
  if (!(error instanceof ApiError)) return notice('mob.auth.errUnreachable');
  const { status, code } = error;
  if (status === 429) return notice('mob.auth.errTooOften');
  if (code === 'invalid_code') return fieldError('mob.auth.errBadCode');
  if (code === 'channel_unavailable') return notice('mob.auth.errChannelDown');
  if (code === 'otp_unavailable') return cannotSend(state);
  if (code === 'otp_busy') return notice('mob.auth.errBusy');
  if (status === 503) return notice('mob.auth.errServerNotReady');
  const check = state.tab === 'phone' ? 'mob.auth.errCheckNumber' : 'mob.auth.errCheckEmail';
  return { text: t(check), isFieldError: status < 500 };
}

function cannotSend(state: SignInState): SignInMessage {
  const chosen = channelOf(state);
  const channel = chosen ? channelName(chosen) : t('mob.auth.thisWay');
  const hasOther = channelsOf(state).length > 1;
  const key = hasOther ? 'mob.auth.errCannotSendOther' : 'mob.auth.errCannotSendLater';
  return { text: t(key, { channel }), isFieldError: false };
}

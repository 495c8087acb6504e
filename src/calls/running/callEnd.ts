/**
 * Decides whether and how a call has ended for this device. Once somebody was connected, a failure
 * is a lost connection, whoever notices it first.
 */
import { isLiveStatus } from '#/calls/session/endTexts';
import type { SessionState } from '#/calls/session/sessionState';
import type { CallMedia, CallRequest } from '#/calls/types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';

export interface CallEnd {
  /** "Call ended" when missing. */
  text?: string;
  detail?: string;
  /** False when calling again would fail the same way. */
  retry?: boolean;
  /** What the server must still be told, because only this device knows of the end. */
  report?: 'left' | 'connectFailed';
  isFromBar?: boolean;
}

export interface EndFacts {
  call: Pick<CallRequest, 'dir' | 'mode' | 'resume'>;
  session: SessionState;
  media: Pick<CallMedia, 'status' | 'error' | 'movedElsewhere'>;
  /** The media connected with somebody. */
  wasActive: boolean;
}

/** Undefined while the call goes on. */
export function callEnd(facts: EndFacts): CallEnd | undefined {
  const { status, movedElsewhere } = facts.media;
  if (status === 'over') return sessionEnd(facts) ?? {};
  if (status === 'failed' || status === 'unavailable') return brokenEnd(facts);
  return movedElsewhere ? { text: t('shared.call.movedElsewhere') } : sessionEnd(facts);
}

function brokenEnd({ call, media, wasActive }: EndFacts): CallEnd {
  if (wasActive) return { text: t('shared.call.connectionLost'), report: 'left' };
  // The call ran before the app restarted, so the log must not show it as failed.
  const report = call.resume ? 'left' : 'connectFailed';
  return media.status === 'unavailable'
    ? { text: t('shared.call.mediaUnavailable'), retry: false, report }
    : { text: t('shared.call.connectFailed'), detail: media.error, report };
}

function sessionEnd(facts: EndFacts): CallEnd | undefined {
  const { status, failure } = facts.session;
  if (failure) return failure;
  if (!status) return undefined;
  const key = isLiveStatus(status) ? bypassedKey(facts) : finishedKey(facts);
  return key === undefined ? undefined : { text: t(key) };
}

function finishedKey({ call, session: { status, view }, wasActive }: EndFacts): TextKey {
  if (status === 'declined') return 'shared.call.declined';
  if (status === 'cancelled') return 'shared.call.cancelled';
  if (status === 'missed')
    return call.dir === 'in' ? 'shared.call.missedIncoming' : 'shared.call.missed';
  const isBroken = view?.endReason === 'connect_failed' || view?.endReason === 'media_timeout';
  if (!isBroken) return 'shared.call.ended';
  return wasActive ? 'shared.call.connectionLost' : 'shared.call.connectFailed';
}

/** For a call that goes on without this device. */
function bypassedKey({ call, session }: EndFacts): TextKey | undefined {
  const { mode, status, mine, isAccepting, ownState, view } = session;
  // A read can see the call accepted before this device's own accept has answered.
  if (mode !== 'server' || status !== 'accepted' || mine || isAccepting) return undefined;
  const isGroup = view?.group ?? call.mode === 'group';
  if (!isGroup || ownState === 'accepted') return 'shared.call.answeredElsewhere';
  if (ownState === 'declined') return 'shared.call.declined';
  return ownState === 'missed' ? 'shared.call.missedIncoming' : undefined;
}

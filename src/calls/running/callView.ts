/** The view that screens read, derived from a running call's state, session and media. */
import { clockText } from '#/calls/rules/callClock';
import { grownCall, isVideoCall, layoutMode } from '#/calls/rules/callKinds';
import { callRoster } from '#/calls/rules/roster';
import { isAcceptedHere, type SessionState } from '#/calls/session/sessionState';
import type { CallLayout, CallMedia, CallRequest, MediaPrefs } from '#/calls/types';
import { t } from '#/i18n/t';
import type { CallEnd } from './callEnd';

export type CallPhase = 'incoming' | 'calling' | 'connecting' | 'active' | 'ended';

/**
 * The part of the view that the call writes itself, through update. Everything else in CallView is
 * derived from it together with the request, session, media and preferences.
 */
export interface OwnState {
  phase: CallPhase;
  /**
   * Starts as the mode of the request and becomes 'video' when a camera comes on in a voice
   * layout. The layout shown also depends on the record.
   */
  requestedLayout: CallLayout;
  /** The permissions have been asked for. */
  isMediaAllowed: boolean;
  /**
   * Also set when the audio session failed to start, since the ringback tone waits for it.
   */
  isAudioReady: boolean;
  /**
   * Still readable once the media has failed, which lets callEnd tell a lost connection from one
   * that was never made.
   */
  wasActive: boolean;
  end?: CallEnd;
  seconds: number;
  /** Raised whenever the video views must be built anew. */
  returnCount: number;
  outputs: readonly string[];
  isSpeakerOn: boolean;
  /** Another call has taken the microphone. */
  isSilenced: boolean;
  isInPip: boolean;
}

/**
 * Resuming takes precedence over the direction: a resumed incoming call starts at 'connecting' and
 * doesn't ring again. Only a new outgoing call starts with media allowed; an incoming one gets it
 * on accepting, a resumed one after followPhases has asked for the permissions.
 */
export const firstOwnState = ({ resume, dir, mode }: CallRequest): OwnState => ({
  phase: resume ? 'connecting' : dir === 'in' ? 'incoming' : 'calling',
  requestedLayout: mode,
  isMediaAllowed: dir === 'out' && !resume,
  isAudioReady: false,
  wasActive: false,
  seconds: 0,
  returnCount: 0,
  outputs: [],
  isSpeakerOn: false,
  isSilenced: false,
  isInPip: false,
});

/**
 * Computes the view without changing its inputs. CallView is inferred from the returned object, so
 * a field added there becomes part of the type.
 */
export function deriveView(
  call: CallRequest,
  own: OwnState,
  session: SessionState,
  media: CallMedia,
  prefs: MediaPrefs,
) {
  const { phase } = own;
  const record = session.view;
  const isDemo = session.mode === 'demo';
  const isVideo = isVideoCall(call);
  const layout = layoutMode(own.requestedLayout, record);
  const local = media.participants.find(({ isLocal }) => isLocal);
  const remotes = media.participants.filter(({ isLocal }) => !isLocal);
  // Counts active remotes only, while remotes keeps the inactive ones too: with two remotes of
  // which one is active, the count is 1 and the user isn't alone.
  const remoteCount = remotes.filter(({ active }) => active).length;
  const isUnderWay = phase !== 'incoming' && phase !== 'ended';
  // A demo call counts as connected whatever its media status says, so it doesn't show as
  // reconnecting.
  const isConnected = isDemo || (media.status === 'connected' && !media.reconnecting);
  const isAlone = !isDemo && phase === 'active' && remoteCount === 0;
  // Tells waiting from reconnecting in a group call without active remotes. If the record lists
  // one person as joined, the user is waiting for others; if it lists two, somebody should be
  // there and the view reports reconnecting. In a call of two, being alone is enough.
  const joined = callRoster(record).filter(({ group }) => group === 'joined');
  return {
    ...own,
    ...{ call, session, media, record, isDemo, isVideo, layout, local, remotes, remoteCount },
    /** Calling, connecting or active. */
    isUnderWay,
    isDirect: record?.transport === 'p2p',
    isGrown: grownCall(own.requestedLayout, record),
    isVoiceGroup: layout === 'group' && !isVideo,
    hasVideoLayout: layout === 'video' || (layout === 'group' && isVideo),
    prefersSpeaker: isVideo || layout === 'video',
    isMuted: !(local?.micOn ?? prefs.mic),
    isCameraOn: local?.camOn ?? prefs.cam,
    isMediaWanted: isAcceptedHere(session) && phase !== 'ended',
    isOngoing: !isDemo && own.isMediaAllowed && isUnderWay,
    isAlone,
    /** Either side may be cut off: whoever hangs up leaves a group call, and ends a call of two. */
    isReconnecting:
      phase === 'active' && (!isConnected || (isAlone && (!record?.group || joined.length > 1))),
  };
}

export type CallView = ReturnType<typeof deriveView>;

/** What a screen reader announces: the status line without the ticking clock. */
export function spokenStatus(view: CallView): string {
  switch (view.phase) {
    case 'incoming':
      return t(view.isVideo ? 'shared.call.incomingVideo' : 'shared.call.incomingVoice');
    case 'calling':
      return t(view.record?.delivered ? 'shared.call.ringing' : 'shared.call.calling');
    case 'connecting':
      return t('shared.call.connecting');
    case 'active':
      // Tested before isAlone because both can hold at once, and a broken connection is the more
      // important news.
      if (view.isReconnecting) return t('shared.call.reconnecting');
      return t(view.isAlone ? 'shared.call.waitingOthers' : 'shared.call.connected');
    case 'ended':
      // An end may carry no text, for example when the media is over before the session gives a
      // reason.
      return view.end?.text ?? t('shared.call.ended');
  }
}

export function statusLine(view: CallView): string {
  // The clock replaces the status only while somebody can be talked to; otherwise the line is the
  // same as the spoken one.
  const isTalking = view.phase === 'active' && !view.isReconnecting && !view.isAlone;
  return isTalking ? clockText(view.seconds) : spokenStatus(view);
}

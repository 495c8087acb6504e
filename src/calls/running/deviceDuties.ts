/**
 * The device features that a call uses: ring tones, the foreground service, keeping the screen on,
 * and restarting the camera.
 */
import { type Off, offAll } from '#/base/listeners';
import { whileKey } from '#/base/store';
import { isAcceptedHere } from '#/calls/session/sessionState';
import { t } from '#/i18n/t';
import { appLife } from '#/platform/appLife';
import { callAudio } from '#/platform/calls/callAudio';
import { keepAwake } from '#/platform/keepAwake';
import { after, type CallContext, during } from './callContext';
import type { CallView } from './callView';

const CAMERA_REFRESH_MS = 500;

/**
 * The result is the key for whileKey, so undefined means silence. Ringback needs the record marked
 * as delivered and the audio session ready, and it ends once the call is accepted here, even if
 * the phase is still 'calling'.
 */
function ringKind({ phase, record, session, isAudioReady }: CallView): 'in' | 'out' | undefined {
  if (phase === 'incoming') return 'in';
  const ringsThere = record?.delivered && !isAcceptedHere(session);
  return phase === 'calling' && ringsThere && isAudioReady ? 'out' : undefined;
}

/**
 * Both tones are ended by the same stopRinging, so the returned function needs no kind.
 */
function ring(kind: string): Off {
  if (kind === 'in') callAudio.startRinging();
  else callAudio.startRingback();
  return callAudio.stopRinging;
}

/** The system lets only an app in the foreground start the service. */
export function showCallService(withVideo: boolean): void {
  if (appLife.state() !== 'active') return;
  callAudio.startCallService(t('mob.call.ongoingTitle'), t('mob.call.ongoingBody'), withVideo);
}

/**
 * Uses two watchers on purpose. The first shows the service again when the layout switches between
 * voice and video; the second stops it only when the call is no longer ongoing. Stopping in the
 * first would interrupt the service at each such switch.
 */
function runCallService(call: CallContext): Off {
  const show = () => showCallService(call.now().hasVideoLayout);
  return offAll(
    whileKey(
      call.view,
      (view) => (view.isOngoing ? `${view.hasVideoLayout}` : undefined),
      () => {
        show();
        // A request made while the app isn't active is skipped by showCallService, so it is
        // repeated whenever the app's state changes.
        return appLife.onState(show);
      },
    ),
    during(
      call,
      (view) => view.isOngoing,
      () => callAudio.stopCallService,
    ),
  );
}

/** Video surfaces and the camera don't always survive the background. */
function reviveAfterBackground(call: CallContext): Off {
  // Only a real stay in the background counts: leaving 'active' for another state and coming back
  // triggers nothing.
  let wasAway = false;
  let cancel: Off | undefined;
  const unsubscribe = appLife.onState((state) => {
    if (state === 'background') wasAway = true;
    if (state !== 'active' || !wasAway) return;
    wasAway = false;
    call.update({ returnCount: call.now().returnCount + 1 });
    cancel?.();
    // Replaces a refresh still pending from an earlier return. The camera is checked when the
    // timer fires, as it may have been turned off during the wait.
    cancel = after(CAMERA_REFRESH_MS, () => {
      if (call.now().local?.camOn) void call.transport().refreshCamera();
    });
  });
  return offAll(unsubscribe, () => cancel?.());
}

/**
 * prefersSpeaker holds for video calls and for a voice call that has switched to the video layout,
 * so both keep the screen on.
 */
export const isOnCamera = (view: CallView) =>
  !view.isDemo && view.isUnderWay && view.prefersSpeaker;

export const runDeviceDuties = (call: CallContext): Off =>
  offAll(
    whileKey(call.view, ringKind, ring),
    runCallService(call),
    during(call, isOnCamera, () => keepAwake('quelmor-call')),
    reviveAfterBackground(call),
  );

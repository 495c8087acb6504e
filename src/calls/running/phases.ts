/**
 * How a call moves from ringing to its end screen, and the transitions that need no user action.
 */
import { type Off, offAll } from '#/base/listeners';
import { requestCallPermissions } from '#/calls/current/callPermissions';
import { type CallClock, clockPause, clockRun, clockSecs } from '#/calls/rules/callClock';
import { isAcceptedHere } from '#/calls/session/sessionState';
import { endScreenWait } from '#/model/chats/awayGate';
import { appLife } from '#/platform/appLife';
import { after, type CallContext, during, every } from './callContext';
import { callEnd } from './callEnd';
import type { CallView } from './callView';

/**
 * An outgoing demo call has no server to move it along: it leaves 'calling' after 1.8 seconds and
 * becomes active 1.3 seconds later.
 */
const DEMO_RINGS_MS = 1800;
const DEMO_CONNECTS_MS = 1300;
const ROSTER_REFRESH_MS = 1500;
const ROSTER_REFRESHES = 6;

/** Takes the step, if any, that the session and the media call for. */
export function advance(call: CallContext): void {
  // Each run takes at most one step, so a further step needs another run. The end is tested first,
  // so that a broken call can't still become active, and the 'ended' check keeps an end from being
  // reported twice.
  const view = call.now();
  if (view.isDemo || view.phase === 'ended') return;
  const end = callEnd(view);
  if (end) {
    if (end.report === 'left') void call.session.end();
    if (end.report === 'connectFailed') void call.session.endFailed();
    call.finish(end);
  } else if (view.phase === 'calling' && isAcceptedHere(view.session)) {
    // Concerns outgoing calls: accepting an incoming one sets 'connecting' directly.
    call.update({ phase: 'connecting' });
  } else if (view.phase === 'connecting' && view.media.status === 'connected' && view.remoteCount) {
    // Connected media isn't enough: until a remote participant is active, the call stays at
    // 'connecting'.
    call.update({ phase: 'active', wasActive: true });
  } else if (view.layout === 'voice' && view.media.participants.some(({ camOn }) => camOn)) {
    call.update({ requestedLayout: 'video' });
  }
}

function runClock(call: CallContext): Off {
  // Kept outside the callback of during, so that the time from before a pause is carried into the
  // next run.
  let clock: CallClock = { base: 0 };
  const show = () => call.update({ seconds: clockSecs(clock, Date.now()) });
  return during(
    call,
    ({ phase, isAlone }) => phase === 'active' && !isAlone,
    () => {
      clock = clockRun(clock, Date.now());
      return offAll(every(1000, show), () => {
        // Runs when the user is left alone or the call ends. Showing once more after the pause
        // brings the seconds up to date, since the last tick may be almost a second old.
        clock = clockPause(clock, Date.now());
        show();
      });
    },
  );
}

/** Somebody can appear in the room before the record names them. */
const hasStranger = ({ phase, record, remotes }: CallView) =>
  phase === 'active' &&
  record !== undefined &&
  remotes.some(({ identity }) => !record.participants.some((known) => known.identity === identity));

/**
 * Six refreshes at 1.5 second intervals cover about nine seconds. After that the timer still ticks
 * but asks for nothing, until the stranger is known or gone; a later stranger then starts a new
 * count.
 */
function refreshRoster({ session }: CallContext): Off {
  let left = ROSTER_REFRESHES;
  return every(ROSTER_REFRESH_MS, () => left-- > 0 && session.refresh());
}

function showEndScreen({ host, now }: CallContext): Off {
  // A call hung up from the bar isn't brought back to the full screen just to show its end.
  if (!now().end?.isFromBar) host.restore();
  const waitMs = endScreenWait(appLife.state());
  // The phone holds timers back in the background, so a wait of zero uses none.
  if (waitMs === 0) queueMicrotask(host.close);
  return offAll(
    after(waitMs, host.close),
    appLife.onState((state) => endScreenWait(state) === 0 && host.close()),
  );
}

export function followPhases(call: CallContext): Off {
  const { update, now } = call;
  // A resumed call skips the accept step that would ask for permissions, so they are requested
  // here. Until the answer arrives, isMediaAllowed is false and the call doesn't count as ongoing.
  if (now().call.resume) {
    void requestCallPermissions(now().isVideo).then(() => update({ isMediaAllowed: true }));
  }
  return offAll(
    during(
      call,
      ({ isDemo, phase }) => isDemo && phase === 'calling',
      () => after(DEMO_RINGS_MS, () => update({ phase: 'connecting' })),
    ),
    during(
      call,
      ({ isDemo, phase }) => isDemo && phase === 'connecting',
      () => after(DEMO_CONNECTS_MS, () => update({ phase: 'active' })),
    ),
    during(
      call,
      ({ isVoiceGroup, local }) => isVoiceGroup && local?.camOn === true,
      () => void call.transport().toggleCam(),
    ),
    during(call, hasStranger, () => refreshRoster(call)),
    runClock(call),
    during(
      call,
      ({ phase }) => phase === 'ended',
      () => showEndScreen(call),
    ),
  );
}

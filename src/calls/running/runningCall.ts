/**
 * One call from its first ring to its end screen. It runs without a screen: the call screen and the
 * call bar both read its `view`. After `stop`, no track, connection or timer of it is left.
 */
import { offAll } from '#/base/listeners';
import { afterChanges, createStore, patch, whileKey } from '#/base/store';
import { createDirectTransport } from '#/calls/direct/directTransport';
import { createRoomTransport } from '#/calls/room/roomTransport';
import { isVideoCall } from '#/calls/rules/callKinds';
import {
  type CallSession,
  createCallSession,
  type SessionOptions,
} from '#/calls/session/callSession';
import type { CallRequest, MediaPrefs } from '#/calls/types';
import { createAudioRoute } from './audioRoute';
import { type CallContext, type CallHost, during } from './callContext';
import { type CallView, deriveView, firstOwnState } from './callView';
import { createControls } from './controls';
import { runDeviceDuties } from './deviceDuties';
import { createMicHold } from './micHold';
import { advance, followPhases } from './phases';
import { followPictureInPicture, noteWindowSize } from './pictureInPicture';

export interface RunningCallOptions extends SessionOptions {
  host: CallHost;
}

/**
 * Builds both transports up front, though at most one is started at a time. They share one `prefs`
 * object, so a mute made during one still holds when the call moves to the other.
 */
function createTransports(
  { call, api, devUser }: SessionOptions,
  session: CallSession,
  prefs: MediaPrefs,
) {
  // Looks the identities up on demand, because the participants come with the record. Before that
  // both are empty strings. With `peerId` "you" and participants "me" and "you", "me" is local and
  // "you" is remote.
  function identities() {
    const { participants = [], peerId } = session.state.get().view ?? {};
    return {
      local: participants.find(({ id }) => id !== peerId)?.identity ?? '',
      remote: participants.find(({ id }) => id === peerId)?.identity ?? '',
    };
  }
  return {
    direct: createDirectTransport({
      ...{ api, devUser, prefs, identities, onView: session.adopt },
      role: call.dir === 'out' ? 'caller' : 'callee',
      wantVideo: isVideoCall(call),
    }),
    room: createRoomTransport({ api, devUser, prefs }),
  };
}

/** A resumed call waits for its record, which names the transport. */
function wantedTransport(view: CallView): 'direct' | 'room' | undefined {
  // While any of these is missing the key is undefined and no transport runs; a changed key stops
  // one and starts the other.
  if (!view.isMediaWanted || !view.isMediaAllowed || !view.isAudioReady || !view.record)
    return undefined;
  return view.isDirect ? 'direct' : 'room';
}

/** A change of language stops the call and resumes it, and must not unmute the user. */
let lastStopped: { callId?: string; prefs: MediaPrefs } | undefined;

/**
 * Copies the kept values over the defaults, and only for a resume of the same call. A video call
 * starts with both devices on; resumed after a mute it gets `mic: false`.
 */
function firstPrefs(call: CallRequest): MediaPrefs {
  const kept = call.resume && lastStopped?.callId === call.callId ? lastStopped?.prefs : undefined;
  return { mic: true, cam: isVideoCall(call), ...kept };
}

export function startRunningCall(options: RunningCallOptions) {
  const { call, host, meId } = options;
  const prefs = firstPrefs(call);
  const own = createStore(firstOwnState(call));
  const session = createCallSession(options);
  const { direct, room } = createTransports(options, session, prefs);
  let isStopped = false;

  // Anything but `p2p` means the room, also before the record is there. Nothing starts too early,
  // since `wantedTransport` waits for the record.
  const transport = () => (session.state.get().view?.transport === 'p2p' ? direct : room);
  // Computes the view from the stores as they are now, while `view` holds what was last published.
  // `prefs` is a plain object, so a change to it alone publishes nothing.
  const now = () =>
    deriveView(call, own.get(), session.state.get(), transport().media.get(), prefs);
  const view = createStore(now());
  const context: CallContext = {
    ...{ view, now, session, transport, host },
    update: (change) => patch(own, change),
    // The first end wins: a later one cannot replace the reason already on the end screen.
    finish(end = {}) {
      if (own.get().phase !== 'ended') patch(own, { phase: 'ended', end });
    },
    isStopped: () => isStopped,
  };
  const publish = afterChanges(() => {
    if (isStopped) return;
    // Goes first, because it may change the call's own state, and the view set next should already
    // include that.
    advance(context);
    view.set(now());
  });

  const audioRoute = createAudioRoute(context);
  const micHold = createMicHold(context);
  // Arguments run in order, so the stores are subscribed before the session or a transport can
  // change them.
  const stopAll = offAll(
    ...[own, session.state, direct.media, room.media].map((store) => store.subscribe(publish)),
    during(context, ({ phase }) => phase !== 'ended', session.start),
    // Before the audio route, so that the media ends before its audio session does.
    whileKey(view, wantedTransport, () => {
      // Read at the start of the transport, as an outgoing call gets its id from the server.
      const { callId = '', isResumed } = session.state.get();
      return transport().start(callId, isResumed);
    }),
    runDeviceDuties(context),
    audioRoute.start(),
    micHold.start(),
    followPictureInPicture(context),
    followPhases(context),
  );
  // Asked for last, when everything that reacts to the record is in place.
  session.refresh();

  return {
    ...createControls(context, micHold.leaveToUser),
    view,
    meId,
    toggleSpeaker: audioRoute.toggleSpeaker,
    invite: session.invite,
    refresh: session.refresh,
    noteWindowSize: (width: number, height: number) => noteWindowSize(context, width, height),
    stop() {
      if (isStopped) return;
      // Set before the teardown, so that the changes it causes are no longer published. A second
      // `stop` returns above and leaves `lastStopped` alone.
      isStopped = true;
      lastStopped = { callId: session.state.get().callId, prefs };
      stopAll();
    },
  };
}

export type RunningCall = ReturnType<typeof startRunningCall>;

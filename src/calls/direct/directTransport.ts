/** Runs a `P2PConnection` and presents it in the same form as the media room. */
import { createStore } from '#/base/store';
import { type CallMedia, IDLE_MEDIA, type MediaPrefs, type MediaTransport } from '#/calls/types';
import type { MediaParticipant } from '#/platform/calls/mediaRoom.types';
import { webrtc } from '#/platform/calls/webrtc';
import type { TrackHandle } from '#/platform/calls/webrtc.types';
import { P2PConnection, type P2POptions, type P2PSnapshot } from './P2PConnection';

/**
 * Each start supplies these itself, so whoever creates the transport can't pass them.
 */
type SetAtStart = 'callId' | 'resumed' | 'micOn' | 'camOn' | 'onChange';

export interface DirectOptions extends Omit<P2POptions, SetAtStart> {
  prefs: MediaPrefs;
  /**
   * Called again for every snapshot, so a changed identity shows with the next one.
   */
  identities(): { local: string; remote: string };
}

/** Often enough to notice a missed time-out, rarely enough to leave the poll its back-off. */
const TICK_MS = 3000;

/**
 * `reconnecting` counts as connected, which keeps the remote participant in the list while the
 * connection is being restored; the separate `reconnecting` flag tells the two apart.
 */
const STATUSES: Record<P2PSnapshot['status'], CallMedia['status']> = {
  idle: 'idle',
  connecting: 'connecting',
  fallback: 'connecting',
  connected: 'connected',
  reconnecting: 'connected',
  failed: 'failed',
  over: 'over',
};

/**
 * Weak keys let a handle go together with its track.
 */
const handles = new WeakMap<MediaStreamTrack, TrackHandle>();

/** The same handle for the same track, so that its view is not rebuilt. */
function handleOf(track: MediaStreamTrack | undefined): TrackHandle | undefined {
  if (track && !handles.has(track)) {
    handles.set(track, { sid: track.id, mediaStream: webrtc.createStream([track]) });
  }
  return track && handles.get(track);
}

/**
 * Until the other end has reported its switches, both count as on.
 */
function toMedia(snapshot: P2PSnapshot, identities: { local: string; remote: string }): CallMedia {
  const { micOn, camOn, peerMicOn = true, peerCamOn = true, localVideo, remoteVideo } = snapshot;
  const status = STATUSES[snapshot.status];
  const common = { active: true, speaking: false };
  const local: MediaParticipant = {
    ...{ ...common, identity: identities.local, isLocal: true, micOn, camOn },
    video: camOn ? handleOf(localVideo) : undefined,
  };
  const video = peerCamOn ? handleOf(remoteVideo) : undefined;
  // `camOn` follows the video and not the peer's switch alone: before a remote track arrives it is
  // false, even though `peerCamOn` is already true by default.
  const remote: MediaParticipant = {
    ...{ ...common, identity: identities.remote, isLocal: false, micOn: peerMicOn, video },
    camOn: video !== undefined,
  };
  return {
    ...IDLE_MEDIA,
    status,
    participants: status === 'connected' ? [local, remote] : [local],
    reconnecting: snapshot.status === 'reconnecting',
    mediaErrorKind: snapshot.mediaErrorKind,
    frontCamera: snapshot.frontCamera ?? true,
    verificationCode: snapshot.verificationCode,
    path: snapshot.path,
  };
}

export function createDirectTransport({
  prefs,
  identities,
  ...options
}: DirectOptions): MediaTransport {
  const media = createStore(IDLE_MEDIA);
  let connection: P2PConnection | undefined;
  // `toMedia` puts the local participant first in every status, and the toggles rely on that.
  const local = () => media.get().participants[0];

  return {
    media,
    start(callId, resumed) {
      const started = new P2PConnection({
        ...{ ...options, callId, resumed, micOn: prefs.mic, camOn: prefs.cam },
        onChange: (snapshot) => media.set(toMedia(snapshot, identities())),
      });
      connection = started;
      void started.start();
      const ticks = setInterval(() => started.tick(), TICK_MS);
      // Ends this call, and has to run before the next `start`, because `connection` and `media`
      // are shared by all calls of this transport. The idle media is set last, so it replaces
      // whatever closing the connection reports on the spot.
      return () => {
        clearInterval(ticks);
        started.close();
        connection = undefined;
        media.set(IDLE_MEDIA);
      };
    },
    async toggleMic() {
      // Flips what is shown, and falls back to the preference when there is no participant yet. If
      // microphone access was refused, the snapshot says off while `prefs.mic` may still be true;
      // flipping the preference would then switch off what already looks off.
      prefs.mic = !(local()?.micOn ?? prefs.mic);
      await connection?.setMic(prefs.mic);
    },
    async toggleCam() {
      prefs.cam = !(local()?.camOn ?? prefs.cam);
      // A voice call negotiated no video, so the camera starts in the media room.
      if (prefs.cam && !options.wantVideo) await connection?.moveToServer();
      else await connection?.setCam(prefs.cam);
    },
    flipCamera: async () => connection?.flipCamera(),
    refreshCamera: async () => connection?.refreshCamera(),
    // Leaves the direct connection for the media room instead of repairing it. Without a running
    // call this does nothing.
    reloadMedia: async () => connection?.moveToServer(),
  };
}

/** The microphone and camera that one peer connection sends. A track that arrives late is stopped. */
import { facingAfter, otherFacing } from '#/calls/rules/devices';
import { webrtc } from '#/platform/calls/webrtc';
import type { Facing } from '#/platform/calls/webrtc.types';
import type { P2PSnapshot } from './P2PConnection';

export interface OwnMediaOptions {
  peer: RTCPeerConnection;
  snapshot(): P2PSnapshot;
  report(change: Partial<P2PSnapshot>): void;
}

/**
 * Fails both when the capture is refused and when it yields no video track, so callers have a
 * single case to handle.
 */
async function getCamera(facing: Facing): Promise<MediaStreamTrack> {
  const [track] = (await webrtc.capture({ facing })).getVideoTracks();
  if (!track) throw new Error('no camera');
  return track;
}

export function createOwnMedia({ peer, snapshot, report }: OwnMediaOptions) {
  // The tracks that `stop` has to end. A track from a capture still under way isn't in here yet,
  // so the code that awaits it must check `isStopped` itself.
  let tracks: MediaStreamTrack[] = [];
  let facing: Facing = 'user';
  let isSwitching = false;
  let isStarted = false;
  let isStopped = false;

  const camera = () => tracks.find(({ kind }) => kind === 'video');

  function applySwitches(): void {
    const { micOn, camOn } = snapshot();
    for (const track of tracks) {
      if (track.readyState !== 'ended') track.enabled = track.kind === 'audio' ? micOn : camOn;
    }
  }

  // Emptying the list makes a second call harmless, and `start` does call it again when its
  // capture arrives too late.
  function stop(): void {
    isStopped = true;
    for (const track of tracks.splice(0)) webrtc.stopTrack(track);
  }

  /** Without a device the call goes on, and only receives that kind of media. */
  async function start(wantVideo: boolean): Promise<void> {
    const wanted = { audio: true, facing: wantVideo ? facing : undefined };
    // A refusal shows below as missing tracks.
    const stream = await webrtc.capture(wanted).catch(() => undefined);
    // Stored before the check for `isStopped`, since `stop` only ends tracks that it finds in the
    // list.
    tracks = stream?.getTracks() ?? [];
    if (isStopped) return stop();
    // Done before the tracks are added to the peer, so a microphone that is switched off never
    // sends sound at first.
    applySwitches();
    for (const kind of wantVideo ? ['audio', 'video'] : ['audio']) {
      const track = tracks.find((one) => one.kind === kind);
      if (track && stream) peer.addTrack(track, stream);
      else {
        // Keeps a place for receiving this kind. If only the camera is refused in a video call,
        // the audio track is sent as usual, while video becomes receive-only and `camOn` turns
        // false.
        peer.addTransceiver(kind, { direction: 'recvonly' });
        const isOff = kind === 'audio' ? { micOn: false } : { camOn: false };
        report({ mediaErrorKind: 'noAccess', ...isOff });
      }
    }
    // Raised only now, so that `lacks` doesn't call a track missing while the permission prompt is
    // still open.
    isStarted = true;
    report({ localVideo: camera() });
  }

  // Tries the wanted side first, then the current one, because the caller has already stopped the
  // old camera and the call would be left without a picture. After a stop no second camera is
  // opened.
  async function openCamera(wanted: Facing, before: MediaTrackSettings) {
    try {
      const track = await getCamera(wanted);
      return { track, facing: facingAfter(before, track.getSettings(), wanted, facing) };
    } catch (error) {
      if (isStopped) throw error;
      return { track: await getCamera(facing), facing };
    }
  }

  async function swapCamera(wanted: Facing): Promise<void> {
    const old = camera();
    // The sender is looked up by the old track, so this has to happen before the replacement. A
    // call without a camera track ends here.
    const sender = old && peer.getSenders().find(({ track }) => track === old);
    if (isSwitching || !old || !sender) return;
    isSwitching = true;
    let fresh: MediaStreamTrack | undefined;
    try {
      const before = old.getSettings();
      // Most phones can't open a second camera while the first one runs.
      webrtc.stopTrack(old);
      const opened = await openCamera(wanted, before);
      fresh = opened.track;
      fresh.enabled = snapshot().camOn;
      if (!isStopped) await webrtc.replaceTrack(sender, fresh);
      // The call can end during either wait. The new track isn't in the list then, so the
      // `finally` block stops it.
      if (isStopped) return;
      tracks = tracks.map((track) => (track === old ? opened.track : track));
      facing = opened.facing;
      // The camera may have been toggled while the track was being replaced, when the new one
      // wasn't yet in the list that the switches reach.
      applySwitches();
      report({ localVideo: fresh, frontCamera: facing === 'user' });
      // Clears only the error that a failed swap sets; a `noAccess` from the start stays.
      if (snapshot().mediaErrorKind === 'noCam') report({ mediaErrorKind: undefined });
    } catch {
      report({ mediaErrorKind: 'noCam' });
    } finally {
      if (fresh && !tracks.includes(fresh)) webrtc.stopTrack(fresh);
      isSwitching = false;
    }
  }

  // Really opens the device and closes it at once. The call's own tracks are left alone.
  async function canOpen(kind: 'audio' | 'video'): Promise<boolean> {
    const wanted = kind === 'audio' ? { audio: true } : { facing };
    const stream = await webrtc.capture(wanted).catch(() => undefined);
    const opened = stream?.getTracks() ?? [];
    for (const track of opened) webrtc.stopTrack(track);
    return opened.length > 0;
  }

  return {
    start,
    stop,
    applySwitches,
    canOpen,
    /** The connection was negotiated without such a track, so it can't send one later. */
    lacks: (kind: 'audio' | 'video') => isStarted && !tracks.some((track) => track.kind === kind),
    flipCamera: () => swapCamera(otherFacing(facing)),
    refreshCamera: () => swapCamera(facing),
  };
}

export type OwnMedia = ReturnType<typeof createOwnMedia>;

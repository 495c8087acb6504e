/** The media server's room client on the phone. */
import type { Participant } from 'livekit-client';
import { ConnectionState, DisconnectReason, Room, RoomEvent, Track, VideoQuality } from './callKit';
import type { CreateRoom, LocalCamera, MediaParticipant, RoomEvents } from './mediaRoom.types';
import { type RoomCapture, startRoomCapture } from './roomCapture';
import type { TrackHandle } from './webrtc.types';

/**
 * These events all lead to the same onChange, which carries no details, so its handler has to read
 * participants() again.
 */
const CHANGES = [
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.ParticipantNameChanged,
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.TrackPublished,
  RoomEvent.TrackUnpublished,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
  RoomEvent.TrackStreamStateChanged,
  RoomEvent.TrackSubscriptionFailed,
  RoomEvent.LocalTrackPublished,
  RoomEvent.LocalTrackUnpublished,
  RoomEvent.ActiveSpeakersChanged,
  RoomEvent.ConnectionQualityChanged,
] as const;

/**
 * The reconnecting states are left out, so a room that is restoring itself still counts as
 * connected.
 */
const OUTSIDE = [ConnectionState.Disconnected, ConnectionState.Connecting];

const QUALITIES = { low: VideoQuality.LOW, medium: VideoQuality.MEDIUM, high: VideoQuality.HIGH };

/**
 * Gives undefined for a muted publication and for one whose track hasn't arrived, so a handle
 * always has a stream to show.
 */
function handleOf(participant: Participant, source: Track.Source): TrackHandle | undefined {
  const publication = participant.getTrackPublication(source);
  const mediaStream = publication?.track?.mediaStream;
  if (!publication || publication.isMuted || !mediaStream) return undefined;
  return { sid: publication.trackSid, mediaStream };
}

/**
 * Builds a plain snapshot, which doesn't follow later changes. A participant who already has a
 * track counts as active even while the client's own flag is still unset.
 */
const describe = (participant: Participant): MediaParticipant => ({
  identity: participant.identity,
  isLocal: participant.isLocal,
  active: participant.isActive || participant.getTrackPublications().some(({ track }) => track),
  speaking: participant.isSpeaking,
  micOn: participant.isMicrophoneEnabled,
  camOn: participant.isCameraEnabled,
  video: handleOf(participant, Track.Source.Camera),
  screen: handleOf(participant, Track.Source.ScreenShare),
});

function listen(room: Room, events: RoomEvents): void {
  for (const event of CHANGES) room.on(event, () => events.onChange());
  // The participant's flag is set only after this event has been handled.
  room.on(RoomEvent.ParticipantActive, () => queueMicrotask(events.onChange));
  // This event is also in CHANGES, so a failed subscription calls onChange first and onTrackFailed
  // after it.
  room.on(RoomEvent.TrackSubscriptionFailed, (_sid, participant, error) =>
    events.onTrackFailed(error, Boolean(participant)),
  );
  room.on(RoomEvent.Reconnecting, events.onReconnecting);
  room.on(RoomEvent.Reconnected, events.onReconnected);
  room.on(RoomEvent.Disconnected, (reason) =>
    events.onDisconnected(reason === DisconnectReason.DUPLICATE_IDENTITY),
  );
}

/**
 * Undefined until a camera track is published. isMuted is read once, while settings asks the track
 * at each call.
 */
function localCamera(room: Room): LocalCamera | undefined {
  const track = room.localParticipant.getTrackPublication(Track.Source.Camera)?.videoTrack;
  return (
    track && {
      isMuted: track.isMuted,
      settings: () => track.mediaStreamTrack.getSettings(),
      restart: (facingMode) => track.restartTrack({ facingMode }),
    }
  );
}

export const createRoom: CreateRoom = ({ adaptiveStream, separateConnections }, events) => {
  const room = new Room({
    adaptiveStream,
    dynacast: true,
    singlePeerConnection: !separateConnections,
  });
  listen(room, events);
  let capture: RoomCapture | undefined;
  const remotes = () => [...room.remoteParticipants.values()];
  return {
    connect(url, token) {
      // Capturing has to be open before the client asks for a device, because captureForRoom
      // throws while no room owns the capture. Connecting again without a disconnect keeps the
      // same capture.
      capture ??= startRoomCapture();
      return room.connect(url, token);
    },
    async disconnect() {
      // The field is cleared before the wait, so a connect during the disconnect opens a capture
      // of its own and this call releases only the old one.
      const ended = capture;
      capture = undefined;
      ended?.stop();
      // The devices go off at once, but the tracks are freed only when the client has finished
      // with them, even if its disconnect fails.
      await room.disconnect().finally(ended?.release);
    },
    isConnected: () => !OUTSIDE.includes(room.state),
    participants: () => [room.localParticipant, ...remotes()].map(describe),
    remoteCameras: () =>
      remotes().flatMap((participant) => {
        const camera = participant.getTrackPublication(Track.Source.Camera);
        // The empty array vanishes in flatMap, so a participant without a subscribed camera adds
        // no entry.
        if (!camera?.isSubscribed) return [];
        return {
          sid: camera.trackSid,
          setQuality: (quality) => camera.setVideoQuality(QUALITIES[quality]),
        };
      }),
    setMicrophone: async (on) => void (await room.localParticipant.setMicrophoneEnabled(on)),
    setCamera: async (on) => void (await room.localParticipant.setCameraEnabled(on)),
    camera: () => localCamera(room),
  };
};

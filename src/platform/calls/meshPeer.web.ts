/**
 * The connection to one other page of the stand-in room. It is negotiated once, with one audio and
 * one video line in both directions, so switching a device only replaces a sender's track.
 */
import { webrtc } from './webrtc';
import type { TrackHandle } from './webrtc.types';

export type Kind = 'audio' | 'video';
export type LocalTracks = Partial<Record<Kind, MediaStreamTrack>>;

export interface MeshSignal {
  description?: RTCSessionDescriptionInit;
  candidate?: RTCIceCandidateInit;
}

interface MeshPeerOptions {
  tracks: LocalTracks;
  send(signal: MeshSignal): void;
  onChange(): void;
  onError(error: unknown): void;
}

/**
 * Compared with audioLevel, which runs from 0 to 1: a source at 0.04 counts as silent, one at 0.06
 * as speaking.
 */
const SPEAKING_LEVEL = 0.05;

export function createMeshPeer({ tracks, send, onChange, onError }: MeshPeerOptions) {
  const peer = webrtc.createPeer({ bundlePolicy: 'max-bundle' });
  let video: TrackHandle | undefined;
  let steps = Promise.resolve();

  /** Negotiation steps must not overlap, and they fail harmlessly once the peer is closed. */
  function enqueue(step: () => Promise<void>): void {
    // The catch belongs to each step, so one failure is reported and the next step still runs.
    steps = steps.then(step).catch((error) => {
      if (peer.signalingState !== 'closed') onError(error);
    });
  }

  async function attachTracks(): Promise<void> {
    for (const line of peer.getTransceivers()) {
      // Lines created by a remote offer start as receive-only, so without this the answering page
      // would never send. A missing track becomes null, which keeps the line open but silent.
      line.direction = 'sendrecv';
      await line.sender.replaceTrack(tracks[line.receiver.track.kind as Kind] ?? null);
    }
  }

  async function describe(): Promise<void> {
    await attachTracks();
    // Without an argument the browser creates an offer or an answer to suit the signalling state,
    // so this serves both sides.
    await peer.setLocalDescription();
    send({ description: peer.localDescription?.toJSON() });
  }

  peer.onicecandidate = ({ candidate }) => {
    // Candidates found while describe is running wait in the queue, so they leave after the
    // description. The other page couldn't add them before it has one.
    if (candidate) enqueue(async () => send({ candidate: candidate.toJSON() }));
  };
  peer.onconnectionstatechange = onChange;
  peer.ontrack = ({ track }) => {
    if (track.kind === 'video') video = { sid: track.id, mediaStream: new MediaStream([track]) };
    onChange();
  };

  return {
    offer() {
      peer.addTransceiver('audio');
      peer.addTransceiver('video');
      enqueue(describe);
    },
    receive: ({ description, candidate }: MeshSignal) =>
      enqueue(async () => {
        if (candidate) await peer.addIceCandidate(candidate);
        if (description) await peer.setRemoteDescription(description);
        // Only an offer is answered; an answer ends the exchange. The remote description has to be
        // set first, as it creates the lines that describe attaches tracks to.
        if (description?.type === 'offer') await describe();
      }),
    tracksChanged: () => enqueue(attachTracks),
    video: () => video,
    isActive: () => peer.connectionState === 'connected',
    // Video sources report no audioLevel and count as 0.
    isSpeaking: () =>
      peer
        .getReceivers()
        .flatMap((receiver) => receiver.getSynchronizationSources())
        .some((source) => (source.audioLevel ?? 0) > SPEAKING_LEVEL),
    close: () => peer.close(),
  };
}

export type MeshPeer = ReturnType<typeof createMeshPeer>;

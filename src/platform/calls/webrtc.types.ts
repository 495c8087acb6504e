/** Peer connections and capture. The phone's library follows the browser's interfaces. */
export type Facing = 'user' | 'environment';

/** What a video view draws. */
export interface TrackHandle {
  sid: string;
  mediaStream: MediaStream;
}

export interface WebRtc {
  /** Received audio plays by itself until the connection is closed. */
  createPeer(config: RTCConfiguration): RTCPeerConnection;
  createStream(tracks?: MediaStreamTrack[]): MediaStream;
  /** Fails when none of the wanted devices is available; otherwise a track may be missing. */
  capture(wanted: { audio?: boolean; facing?: Facing }): Promise<MediaStream>;
  /** Fails when the sender doesn't take the track. */
  replaceTrack(sender: RTCRtpSender, track: MediaStreamTrack): Promise<void>;
  /** Stops a captured track and frees its device. */
  stopTrack(track: MediaStreamTrack): void;
}

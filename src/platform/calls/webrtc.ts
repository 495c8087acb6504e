/** WebRTC on the phone. The library's classes match the browser's in all that we use. */
import { getUserMedia, rtc } from './callKit';
import type { WebRtc } from './webrtc.types';

export const webrtc: WebRtc = {
  createPeer: (config) => new rtc.RTCPeerConnection(config as never) as never,
  createStream: (tracks = []) => new rtc.MediaStream(tracks as never) as never,
  capture: ({ audio = false, facing }) =>
    getUserMedia({ audio, video: facing ? { facingMode: facing } : false }) as never,
  async replaceTrack(sender, track) {
    await sender.replaceTrack(track);
    // The library swallows the failure.
    if (sender.track !== track) throw new Error('the sender did not take the track');
  },
  stopTrack(track) {
    track.stop();
    // Also when the system has ended the track: only this frees its native capturer.
    (track as unknown as rtc.MediaStreamTrack).release();
  },
};

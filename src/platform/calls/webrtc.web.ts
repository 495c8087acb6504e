/** WebRTC in the browser. */
import type { Facing, WebRtc } from './webrtc.types';

/** Unlike the phone, a browser plays received audio only through an element. */
function playReceivedAudio(peer: RTCPeerConnection): void {
  const players: HTMLAudioElement[] = [];
  peer.addEventListener('track', ({ track }) => {
    if (track.kind !== 'audio') return;
    players.push(
      Object.assign(new Audio(), { autoplay: true, srcObject: new MediaStream([track]) }),
    );
  });
  const close = peer.close.bind(peer);
  peer.close = () => {
    for (const player of players) player.srcObject = null;
    close();
  };
}

/** Desktop cameras report no facing, so the last camera counts as the back one. */
async function cameraFacing(facingMode: Facing): Promise<MediaTrackConstraints> {
  if (facingMode === 'user') return { facingMode };
  const devices = await navigator.mediaDevices.enumerateDevices();
  const cameras = devices.filter((device) => device.kind === 'videoinput') as InputDeviceInfo[];
  const knowsFacing = cameras.some((camera) => camera.getCapabilities?.().facingMode?.length);
  const deviceId = cameras.at(-1)?.deviceId;
  return knowsFacing || !deviceId ? { facingMode } : { deviceId: { exact: deviceId } };
}

export const webrtc: WebRtc = {
  createPeer(config) {
    const peer = new RTCPeerConnection(config);
    playReceivedAudio(peer);
    return peer;
  },
  createStream: (tracks = []) => new MediaStream(tracks),
  async capture({ audio = false, facing }) {
    const video = facing ? await cameraFacing(facing) : false;
    try {
      return await navigator.mediaDevices.getUserMedia({ audio, video });
    } catch (error) {
      if (!audio || !video) throw error;
      // As on the phone, a missing device doesn't take the other one with it.
      return navigator.mediaDevices
        .getUserMedia({ audio })
        .catch(() => navigator.mediaDevices.getUserMedia({ video }));
    }
  },
  replaceTrack: (sender, track) => sender.replaceTrack(track),
  stopTrack: (track) => track.stop(),
};

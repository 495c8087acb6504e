/**
 * The native side of calls: WebRTC, the audio session, ring tones and the floating window.
 * A peer connection carries nothing. It reports "connected" once it has described itself.
 */
import { type Host, standIn } from '../harness/standIn';

interface CallsState {
  /** The ids of the captured tracks that have not been released. */
  captured: Set<string>;
  openPeers: Set<number>;
  isInPip: boolean;
}

const parameters = { codecs: [], headerExtensions: [], encodings: [], rtcp: {} };
const description = (type: string) => ({ type, sdp: 'v=0\r\na=fingerprint:sha-256 FF:00\r\n' });

function webRtc(host: Host, { captured, openPeers }: CallsState) {
  let made = 0;
  const setState = (pcId: number, connectionState: string) =>
    host.later(() => host.emitDeviceEvent('peerConnectionStateChanged', { pcId, connectionState }));

  function capture(kind: string, wanted: { facingMode?: string }) {
    const id = `${kind}-${++made}`;
    captured.add(id);
    return {
      id,
      kind,
      enabled: true,
      readyState: 'live',
      settings: { facingMode: wanted.facingMode },
    };
  }

  return {
    getUserMedia(wanted: Record<string, object>, done: (id: string, tracks: object[]) => void) {
      const kinds = ['audio', 'video'].filter((kind) => wanted[kind]);
      done(
        `stream-${++made}`,
        kinds.map((kind) => capture(kind, wanted[kind]!)),
      );
    },
    mediaStreamTrackRelease: (id: string) => captured.delete(id),
    peerConnectionInit: (_config: object, pcId: number) => Boolean(openPeers.add(pcId)),
    peerConnectionClose(pcId: number) {
      openPeers.delete(pcId);
      setState(pcId, 'closed');
    },
    createDataChannel: (peerConnectionId: number, label: string) => ({
      ...{ peerConnectionId, label, id: 0, reactTag: label, readyState: 'connecting' },
    }),
    peerConnectionAddTrack(peerConnectionId: number, id: string) {
      const end = { id, peerConnectionId, rtpParameters: parameters };
      const transceiver = { peerConnectionId, direction: 'sendrecv', sender: end, receiver: end };
      return { transceiverOrder: ++made, transceiver, sender: end };
    },
    peerConnectionCreateAnswer: async () => ({
      sdpInfo: description('answer'),
      transceiversInfo: [],
    }),
    peerConnectionSetRemoteDescription: async (_pcId: number, sdpInfo: object) => ({
      sdpInfo,
      transceiversInfo: [],
    }),
    async peerConnectionSetLocalDescription(pcId: number, sdpInfo: object) {
      setState(pcId, 'connected');
      return { sdpInfo, transceiversInfo: [] };
    },
    peerConnectionGetStats: async () => '[]',
  };
}

export const calls = standIn({
  state: (): CallsState => ({ captured: new Set(), openPeers: new Set(), isInPip: false }),
  install: (host, state) => ({
    expo: { ExpoPip: { isInPipMode: () => state.isInPip } },
    reactNative: {
      WebRTCModule: webRtc(host, state),
      LivekitReactNativeModule: { getAudioOutputs: async () => ['earpiece', 'speaker'] },
      InCallManager: {},
    },
  }),
});

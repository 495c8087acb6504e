/**
 * The native side of calls: WebRTC, the audio session, ring tones and the floating window.
 * A peer connection carries nothing. It reports "connected" once it has described itself, and
 * receives a track for each `a=msid:` line of the other end whose track id begins with "video".
 */
import { type Host, standIn } from '../harness/standIn';

interface CallsState {
  /** The captured tracks that have not been released, by id. */
  captured: Map<string, { kind: string; enabled: boolean; settings: { facingMode?: string } }>;
  openPeers: Set<number>;
  isInPip: boolean;
  /** The app shrinks into a floating window when the user leaves it. */
  autoEnters: boolean;
}

/**
 * All senders and receivers share this one object, so it must not be changed.
 */
const parameters = { codecs: [], headerExtensions: [], encodings: [], rtcp: {} };
const description = (type: string) => ({ type, sdp: 'v=0\r\na=fingerprint:sha-256 FF:00\r\n' });
const described = (sdpInfo: Description) => ({ sdpInfo, transceiversInfo: [] });

type Description = ReturnType<typeof description>;

function webRtc(host: Host, { captured, openPeers }: CallsState) {
  // One counter numbers streams, tracks and transceivers, so ids made here don't repeat. A first
  // request for audio and video gives `stream-1`, `audio-2` and `video-3`.
  let made = 0;
  // The connection state is reported through `host.later`, while `setSignalling` emits within the
  // call. The signalling event therefore goes out before the promise of the description resolves.
  const setState = (pcId: number, connectionState: string) =>
    host.later(() => host.emitDeviceEvent('peerConnectionStateChanged', { pcId, connectionState }));

  const setSignalling = (pcId: number, signalingState: string) =>
    host.emitDeviceEvent('peerConnectionSignalingStateChanged', { pcId, signalingState });

  function capture(kind: string, { facingMode }: { facingMode?: string }) {
    const id = `${kind}-${++made}`;
    const settings = kind === 'video' ? { facingMode, width: 1280, height: 720 } : {};
    const track = { id, kind, enabled: true, readyState: 'live', settings };
    // The map holds the same object that the app's callback receives, so
    // `mediaStreamTrackSetEnabled` changes both.
    captured.set(id, track);
    return track;
  }

  // Builds the two directions of one media line. The receiver has a track only for incoming video;
  // for the app's own tracks it is undefined.
  function line(peerConnectionId: number, id: string, track?: object) {
    const sender = { id, peerConnectionId, rtpParameters: parameters };
    const receiver = { ...sender, track };
    const transceiver = { peerConnectionId, direction: 'sendrecv', sender, receiver };
    return { transceiverOrder: ++made, transceiver };
  }

  function receiveVideo(pcId: number, streamId: string, id: string) {
    const track = { id, kind: 'video', remote: true, readyState: 'live', peerConnectionId: pcId };
    const added = line(pcId, id, track);
    const { transceiver } = added;
    const streams = [{ streamId, streamReactTag: streamId }];
    const event = { pcId, streams, transceiver, receiver: transceiver.receiver };
    // The event goes out before `peerConnectionSetRemoteDescription` returns, and it carries the
    // same transceiver object that the result lists.
    host.emitDeviceEvent('peerConnectionOnTrack', event);
    return added;
  }

  return {
    getUserMedia(wanted: Record<string, object>, done: (id: string, tracks: object[]) => void) {
      // The order is fixed, audio before video, whatever the order in `wanted`. Kinds that are
      // missing or false are left out.
      const kinds = ['audio', 'video'].filter((kind) => wanted[kind]);
      done(
        `stream-${++made}`,
        kinds.map((kind) => capture(kind, wanted[kind]!)),
      );
    },
    mediaStreamTrackRelease: (id: string) => captured.delete(id),
    // `add` returns the set itself, so the result is true even for an id that is already open.
    peerConnectionInit: (_config: object, pcId: number) => Boolean(openPeers.add(pcId)),
    peerConnectionClose(pcId: number) {
      openPeers.delete(pcId);
      setState(pcId, 'closed');
    },
    createDataChannel: (peerConnectionId: number, label: string) => ({
      ...{ peerConnectionId, label, id: 0, reactTag: label, readyState: 'connecting' },
    }),
    peerConnectionAddTrack(pcId: number, id: string) {
      const added = line(pcId, id);
      // The sender is also put at the top level, next to the transceiver that contains it.
      return { ...added, sender: added.transceiver.sender };
    },
    // The counter moves twice here: from 4, the id is `line-5` and the order is 6.
    peerConnectionAddTransceiver: (pcId: number) => line(pcId, `line-${++made}`),
    peerConnectionCreateOffer: async () => described(description('offer')),
    peerConnectionCreateAnswer: async () => described(description('answer')),
    async peerConnectionSetRemoteDescription(pcId: number, sdpInfo: Description) {
      // An offer leaves the connection waiting for an answer. Any other type counts as the end of
      // the exchange.
      setSignalling(pcId, sdpInfo.type === 'offer' ? 'have-remote-offer' : 'stable');
      // `a=msid:s1 video-3` gives stream `s1` and track `video-3`, while a line with `audio-2`
      // doesn't match. The descriptions made here contain no such line, so video arrives only with
      // an sdp that has one.
      const streams = [...sdpInfo.sdp.matchAll(/^a=msid:(\S+) (video\S+)/gm)];
      const newTransceivers = streams.map(([, streamId, id]) => receiveVideo(pcId, streamId!, id!));
      return { ...described(sdpInfo), newTransceivers };
    },
    async peerConnectionSetLocalDescription(pcId: number, sdpInfo: Description) {
      setSignalling(pcId, sdpInfo.type === 'offer' ? 'have-local-offer' : 'stable');
      // Either an offer or an answer is enough to connect; the other end isn't checked.
      setState(pcId, 'connected');
      return described(sdpInfo);
    },
    // The constraints themselves are ignored. The track's current settings come back, or undefined
    // for a track that isn't captured.
    mediaStreamTrackApplyConstraints: async (id: string) => captured.get(id)?.settings,
    // For an unknown id the change goes to a throwaway object, so remote or released tracks cause
    // no error.
    mediaStreamTrackSetEnabled: (_pcId: number, id: string, enabled: boolean) =>
      Object.assign(captured.get(id) ?? {}, { enabled }),
    enumerateDevices: (done: (devices: object[]) => void) => done([]),
    senderGetCapabilities: () => parameters,
    receiverGetCapabilities: () => parameters,
    senderSetParameters: async () => parameters,
    senderGetStats: async () => '[]',
    receiverGetStats: async () => '[]',
    peerConnectionGetStats: async () => '[]',
  };
}

export const calls = standIn({
  state: (): CallsState => ({
    captured: new Map(),
    openPeers: new Set(),
    isInPip: false,
    autoEnters: false,
  }),
  install: (host, state) => ({
    expo: {
      ExpoPip: {
        isInPipMode: () => state.isInPip,
        // Only the wish is noted. `isInPip` is separate state and doesn't follow from it.
        setPictureInPictureParams({ autoEnterEnabled }: { autoEnterEnabled: boolean }) {
          state.autoEnters = autoEnterEnabled;
        },
      },
    },
    reactNative: {
      WebRTCModule: webRtc(host, state),
      LivekitReactNativeModule: { getAudioOutputs: async () => ['earpiece', 'speaker'] },
      InCallManager: {},
    },
  }),
});

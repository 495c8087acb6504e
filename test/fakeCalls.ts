/** Stand-ins for unit tests of calls: the calls client, WebRTC and the media room. */
import { vi } from 'vitest';
import { ApiError } from '#/base/errors';
import type { CallRecord, SignalBatch } from '#/net/records';
import type { CallsApi } from '#/net/types';
import type { CreateRoom, MediaParticipant, RoomEvents } from '#/platform/calls/mediaRoom.types';
import type { WebRtc } from '#/platform/calls/webrtc.types';

export const refusal = (status: number, code = 'error', retryAfter?: number) =>
  new ApiError(status, code, code, retryAfter);

/** A running direct call between "me" and "you". */
export const callRecord = (more: Partial<CallRecord> = {}): CallRecord => ({
  ...{ id: 'k1', status: 'accepted', group: false, role: 'caller', mode: 'voice' },
  version: 1,
  transport: 'p2p',
  peerId: 'you',
  participants: ['me', 'you'].map((id) => ({ id, state: 'accepted', identity: `p-${id}` })),
  ...more,
});

/**
 * Builds a client whose calls all succeed until a test changes a mock. The mocks returned at the
 * top level are the same functions that `api` and its session hold, so changing the behaviour of
 * one, or reading its calls, works from either side.
 */
export function fakeCallsApi(record = callRecord()) {
  const account = new AbortController();
  // Each call gives a fresh copy of `record` with `more` laid over it. Nothing is remembered
  // between calls: after `end` has answered 'ended', `get` still answers with the status of
  // `record`.
  const answer = (more?: Partial<CallRecord>) =>
    vi.fn(async (..._: unknown[]) => ({ ...record, ...more }));
  const mocks = {
    start: answer(),
    get: answer(),
    accept: answer({ status: 'accepted' }),
    decline: answer({ status: 'declined' }),
    end: answer({ status: 'ended' }),
    fallback: answer({ transport: 'sfu', version: 2 }),
    ice: vi.fn(async () => ({ iceServers: [], relayOnly: false, connectTimeoutMs: 8000 })),
    signal: vi.fn(async (..._: unknown[]) => {}),
    signals: vi.fn(async (): Promise<SignalBatch> => ({ signals: [], transport: 'p2p' })),
    ping: vi.fn(async (..._: unknown[]) => {}),
    token: vi.fn(async (..._: unknown[]) => ({ url: 'room', token: 'secret' })),
    signedIn: vi.fn(() => true),
  };
  const api = {
    ...mocks,
    // Both kinds of session share one signal, so `account.abort()` reaches them together.
    p2pSession: () => ({ ...mocks, accountSignal: account.signal }),
    tokenSession: () => ({ token: mocks.token, signal: account.signal }),
  };
  return { ...mocks, api: api as unknown as CallsApi, account };
}

/**
 * A peer connection that does nothing by itself: its state moves only through `become`, and
 * `steps` records the order of descriptions and candidates. Applying an offer, its answer and a
 * candidate 'c1' leaves 'local offer', 'remote answer', 'c1'.
 */
class FakePeer {
  connectionState = 'new';
  /** What was done to it, in order. */
  steps: string[] = [];
  senders: { track: unknown }[] = [];
  onconnectionstatechange?: () => void;
  onnegotiationneeded?: () => void;

  become(state: string) {
    // Set before the handler runs, since the handler gets no argument and has to read the state
    // from the peer.
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
  createDataChannel = () => ({});
  addTrack = (track: unknown) => this.senders.push({ track });
  getSenders = () => this.senders;
  addTransceiver = (kind: string) => this.steps.push(`receive ${kind}`);
  createOffer = async () => ({ type: 'offer', sdp: '' });
  createAnswer = async () => ({ type: 'answer', sdp: '' });
  setLocalDescription = async ({ type }: { type: string }) => this.steps.push(`local ${type}`);
  setRemoteDescription = async ({ type }: { type: string }) => this.steps.push(`remote ${type}`);
  addIceCandidate = async (candidate: string) => this.steps.push(candidate);
  getStats = async () => new Map();
  restartIce = () => this.onnegotiationneeded?.();
  close = () => this.become('closed');
}

function fakeStream(tracks: { kind: string }[] = []) {
  return {
    // The list is a copy but the tracks are not, so a track stopped through the stream also counts
    // as ended in `devices.tracks`.
    getTracks: () => [...tracks],
    getVideoTracks: () => tracks.filter(({ kind }) => kind === 'video'),
  };
}

class FakeRoom {
  isIn = false;
  micOn = false;
  camOn = false;
  others: Partial<MediaParticipant>[] = [];
  cameras: { sid: string; setQuality(quality: string): void }[] = [];

  constructor(readonly events: RoomEvents) {}

  /**
   * Leaves the room as if the connection had ended. A second call reports nothing, and the flags
   * are cleared first, so `onDisconnected` already sees a room that is left.
   */
  drop(isReplaced = false) {
    if (!this.isIn) return;
    Object.assign(this, { isIn: false, micOn: false, camOn: false });
    this.events.onDisconnected(isReplaced);
  }
  connect = vi.fn(async () => void Object.assign(this, { isIn: true }));
  disconnect = async () => this.drop();
  isConnected = () => this.isIn;
  /**
   * Built anew on each call, with the local participant first, so it shows the microphone and
   * camera as they are now.
   */
  participants = () => [{ isLocal: true, micOn: this.micOn, camOn: this.camOn }, ...this.others];
  remoteCameras = () => this.cameras;
  setMicrophone = vi.fn(async (micOn: boolean) => void Object.assign(this, { micOn }));
  setCamera = async (camOn: boolean) => void Object.assign(this, { camOn });
  camera = () => undefined;
}

/** What the stand-ins below have made since the last `reset`. */
export const devices = {
  peers: [] as FakePeer[],
  rooms: [] as FakeRoom[],
  tracks: [] as { kind: string; readyState: string; enabled: boolean }[],
  /** Capturing waits for this, and fails with it. */
  permission: Promise.resolve(),
  // Looks the list up through `devices` each time, because `reset` puts a new array there.
  liveTracks: () => devices.tracks.filter(({ readyState }) => readyState === 'live'),
  // Changes `devices` in place, so importers keep a valid object; a `peers` or `rooms` array taken
  // out earlier no longer grows.
  reset: () =>
    void Object.assign(devices, {
      peers: [],
      rooms: [],
      tracks: [],
      permission: Promise.resolve(),
    }),
};

export const webrtc = {
  // `push` returns the new length, so one less is the index of the new peer: the first push gives
  // 1, and index 0 is returned.
  createPeer: () => devices.peers[devices.peers.push(new FakePeer()) - 1],
  createStream: fakeStream,
  async capture({ audio, facing }: { audio?: boolean; facing?: string }) {
    // Comes before any track is made, so a refused permission leaves `devices.tracks` unchanged.
    await devices.permission;
    // Audio with a `facing` gives an audio and a video track, in that order; with neither, the
    // stream is empty.
    const kinds = [...(audio ? ['audio'] : []), ...(facing ? ['video'] : [])];
    const getSettings = () => ({ facingMode: facing });
    const tracks = kinds.map((kind) => ({ kind, readyState: 'live', enabled: true, getSettings }));
    devices.tracks.push(...tracks);
    return fakeStream(tracks);
  },
  replaceTrack: async (sender: object, track: object) => Object.assign(sender, { track }),
  stopTrack: (track: object) => Object.assign(track, { readyState: 'ended' }),
} as unknown as WebRtc;

/**
 * The options are ignored. The room keeps `events`, through which `drop` reports back to the code
 * under test.
 */
export const createRoom: CreateRoom = (_options, events) =>
  devices.rooms[devices.rooms.push(new FakeRoom(events)) - 1] as never;

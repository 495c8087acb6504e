/**
 * The phone's web sockets, which only the room client uses. At their other end stands as much of a
 * media server as the real client needs to join, publish, and receive one other person's camera.
 */
import { SignalRequest } from '@livekit/protocol';
import { type Host, standIn } from '../harness/standIn';

interface MediaServerState {
  /** The identity of the person who is in the room already. */
  other: string;
  /** The address of each connection so far. */
  joins: string[];
  /** Whether each published track is muted, by its kind. */
  muted: Record<string, boolean>;
  /** A publication of this kind gets no answer. */
  stalls?: 'audio' | 'video';
  /** Sends a message on the newest connection, in the protocol's JSON form. */
  send(message: object): void;
}

const OTHER = { sid: 'PA_other', camera: 'TR_other' };
const KINDS = ['audio', 'video'] as const;
const SOURCES = { audio: 'MICROPHONE', video: 'CAMERA' };

const joinResponse = (identity: string) => ({
  room: { sid: 'RM_call' },
  serverInfo: { version: '1.9.0', protocol: 16 },
  subscriberPrimary: true,
  participant: { sid: 'PA_own', identity: 'own', permission: { canPublish: true } },
  otherParticipants: [
    {
      ...{ sid: OTHER.sid, identity, state: 'ACTIVE' },
      tracks: [{ sid: OTHER.camera, type: 'VIDEO', source: 'CAMERA' }],
    },
  ],
});

function answer(state: MediaServerState, { message }: SignalRequest): void {
  if (message.case === 'offer') {
    state.send({ answer: { type: 'answer', sdp: message.value.sdp, id: message.value.id } });
  } else if (message.case === 'mute') {
    state.muted[message.value.sid.replace('TR_', '')] = message.value.muted;
  } else if (message.case === 'addTrack') {
    const { cid, type, muted } = message.value;
    const kind = KINDS[type as 0 | 1];
    if (kind === state.stalls) return;
    state.muted[kind] = muted;
    const track = { sid: `TR_${kind}`, type, source: SOURCES[kind], muted };
    state.send({ trackPublished: { cid, track } });
  }
}

function webSockets(host: Host, state: MediaServerState) {
  const emit = (event: string, payload: object) =>
    host.later(() => host.emitDeviceEvent(event, payload));
  return {
    connect(url: string, _protocols: unknown, _options: unknown, id: number) {
      state.joins.push(url);
      state.send = (message) =>
        emit('websocketMessage', { id, type: 'text', data: JSON.stringify(message) });
      emit('websocketOpen', { id });
      state.send({ join: joinResponse(state.other) });
      const sdp = `v=0\r\nm=video 9 RTP/SAVPF 96\r\na=msid:${OTHER.sid}|${OTHER.camera} video-other\r\n`;
      state.send({ offer: { type: 'offer', sdp, id: 1 } });
    },
    sendBinary: (data: string) =>
      answer(state, SignalRequest.fromBinary(Buffer.from(data, 'base64'))),
    close: (code: number, reason: string, id: number) =>
      emit('websocketClosed', { id, code, reason }),
  };
}

export const mediaServer = standIn({
  state: (): MediaServerState => ({ other: '', joins: [], muted: {}, send() {} }),
  install: (host, state) => ({ reactNative: { WebSocketModule: webSockets(host, state) } }),
});

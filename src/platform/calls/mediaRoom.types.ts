/** A room on the media server, which carries group calls and calls that can't go direct. */
import type { Facing, TrackHandle } from './webrtc.types';

export interface MediaParticipant {
  /** Matches the `identity` of a participant in the call record. */
  identity: string;
  isLocal: boolean;
  /** Their media is connected, not only their signalling. */
  active: boolean;
  speaking: boolean;
  micOn: boolean;
  camOn: boolean;
  video?: TrackHandle;
  screen?: TrackHandle;
}

export type ReceivedQuality = 'low' | 'medium' | 'high';

export interface RoomOptions {
  /** The received quality follows the size of its view. */
  adaptiveStream: boolean;
  /** One peer connection for sending and another for receiving. */
  separateConnections: boolean;
}

export interface RoomEvents {
  /** Participants or their tracks changed. */
  onChange(): void;
  onTrackFailed(error: unknown, isFromParticipant: boolean): void;
  onReconnecting(): void;
  onReconnected(): void;
  /** Also follows our own `disconnect`. `isReplaced`: another device joined with our identity. */
  onDisconnected(isReplaced: boolean): void;
}

export interface LocalCamera {
  isMuted: boolean;
  settings(): MediaTrackSettings;
  restart(facing: Facing): Promise<void>;
}

export interface MediaRoom {
  connect(url: string, token: string): Promise<void>;
  /** Leaves the room and stops capturing. The room can be connected again. */
  disconnect(): Promise<void>;
  /** Stays true while the room restores its connection by itself. */
  isConnected(): boolean;
  /** The local participant first. */
  participants(): MediaParticipant[];
  /** The subscribed cameras of the others. */
  remoteCameras(): { sid: string; setQuality(quality: ReceivedQuality): void }[];
  setMicrophone(on: boolean): Promise<void>;
  setCamera(on: boolean): Promise<void>;
  camera(): LocalCamera | undefined;
}

export type CreateRoom = (options: RoomOptions, events: RoomEvents) => MediaRoom;

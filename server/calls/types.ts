/** What the server remembers about calls. */
import type {
  CallLogEntry,
  CallMode,
  CallParticipant,
  CallSignal,
  CallStatus,
} from '../../src/net/records';

export interface Participant extends CallParticipant {
  /** How often this person was rung in this call. */
  rings: number;
  joinedAt?: number;
  leftAt?: number;
  /** Their media connected at least once. */
  hadMedia: boolean;
  /** Cancels the pending time-out, either of the ringing or of the media. */
  cancelTimeout?: () => void;
}

export interface ServerCall {
  id: string;
  callerId: string;
  requestId?: string;
  conversationId?: string;
  mode: CallMode;
  group: boolean;
  status: CallStatus;
  endReason?: string;
  version: number;
  transport: 'p2p' | 'sfu';
  delivered: boolean;
  startedAt: number;
  endedAt?: number;
  /** By user id, the caller first. */
  participants: Map<string, Participant>;
  signals: (CallSignal & { from: string })[];
  room: Room;
}

/** One page's connection to the media room. */
export interface Seat {
  identity: string;
  userId: string;
  /** Authorises what the page sends to the room. */
  ticket: string;
  mic: boolean;
  cam: boolean;
  send(message: object): void;
  close(reason?: string): void;
}

export interface Room {
  tokens: Map<string, { userId: string; expiresAt: number }>;
  /** By identity. */
  seats: Map<string, Seat>;
  /** Test switches. */
  joinsToRefuse: number;
  isHeldElsewhere: boolean;
}

export interface CallsState {
  byId: Map<string, ServerCall>;
  /** By user id, newest first. */
  logs: Map<string, CallLogEntry[]>;
}

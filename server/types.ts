/**
 * The server's state, all in memory. Handlers mutate these records in one synchronous step, so no
 * request sees another half done. They are never sent directly: `views.ts` builds the responses.
 */
import type { CallsState } from './calls/types';
import type { Clock } from './core/clock';
import type { Limits } from './core/limits';
import type { HistoryState } from './history/types';
import type { IntegrationsState } from './integrations/types';
import type { Space } from './spaces/types';

export type Bytes = Uint8Array<ArrayBuffer>;
export type Storage = 'device' | 'server';
export type ChatKind = 'direct' | 'group' | 'channel' | 'space';
/** Editors and viewers exist only in spaces, which have no plain members. */
export type Role = 'owner' | 'admin' | 'member' | 'editor' | 'viewer';

/** Stored whole as the client sent it; unknown fields are kept. */
export interface Privacy {
  presence: 'contacts' | 'nobody';
  calls: 'contacts' | 'nobody';
  photo: 'contacts' | 'nobody';
  readReceipts: boolean;
  find: 'everyone' | 'nobody';
  storage: Storage;
  /** Seconds; 0 keeps messages for ever. */
  retention: number;
}

export interface Account {
  id: string;
  createdAt: number;
  name?: string;
  username?: string;
  bio?: string;
  phone?: string;
  email?: string;
  avatar?: string;
  /** The two-step password. */
  password?: string;
  wrongPasswords: number;
  lockedUntil: number;
  privacy: Privacy;
  blocked: Set<string>;
  devices: Map<string, Device>;
  /** Chats that this person is no longer in. */
  lost: Map<string, Loss>;
  lastSeen?: number;
  /** The next sensitive call wants a fresh sign-in. */
  wantsFreshSignIn: boolean;
  /** Set for a simulated user; `auto` reads and answers every message. */
  script?: { auto: boolean };
}

export interface Loss {
  at: number;
  reason: string;
  /** Whether it appears in the list of gone chats. An ordinary removal doesn't. */
  listed: boolean;
  notice?: Message;
}

export interface Prekey {
  id: number | string;
  pub: string;
}
export interface SignedPrekey extends Prekey {
  sig: string;
}
export interface DeviceKeys {
  identityDH: string;
  identitySig: string;
  signedPrekey: SignedPrekey;
  /** The one-time prekeys that have not been handed out yet. */
  oneTimePrekeys: Prekey[];
  /** Every prekey ever published, so that a repeated publish can't hand one out twice. */
  seenPrekeys: Set<string>;
}

/** A device exists as long as one of its sessions does. */
export interface Device {
  id: string;
  sessions: Set<string>;
  keys?: DeviceKeys;
  /** Highest message that it holds, by chat. */
  acked: Map<string, number>;
  /** Chats that it has to pull again from the start. */
  refetch: Set<string>;
}

export interface Session {
  id: string;
  userId: string;
  label: string;
  createdAt: number;
  lastActive: number;
  deviceId?: string;
  refreshToken: string;
  /** Still valid until the access token given with the current refresh token is used. */
  previousRefreshToken?: string;
  /** Set when the session belongs to a program instead of a device. */
  botToken?: AccessToken;
}

export interface AccessToken {
  sessionId: string;
  /** The refresh token that was given with it. */
  refreshToken: string;
  expiresAt: number;
  used: boolean;
}

export interface Member {
  userId: string;
  role: Role;
  joinedAt: number;
  /** The member sees only messages with a higher sequence number. */
  fromSeq: number;
  lastReadSeq: number;
  /** Messages hidden from this member by a block, in ascending order. */
  withheld: Set<number>;
  muted: boolean;
  pinned: boolean;
  archived: boolean;
  hidden: boolean;
  /** The member's own settings; null follows the account's default. */
  retention: number | null;
  storage: Storage | null;
  protect: boolean;
}

export interface Chat {
  id: string;
  kind: ChatKind;
  title: string;
  about: string;
  avatar?: string;
  createdAt: number;
  rev: number;
  /** In the order of joining. */
  members: Map<string, Member>;
  /** Removed by an admin: no link lets them in again. */
  barred: Set<string>;
  /** Message `seq` is always at index `seq - 1`, at least as a stub. */
  messages: Message[];
  pinnedId?: string;
  e2ee: boolean;
  frozen: boolean;
  /** Of a group or channel, set by its admins; in direct chats each member has their own. */
  protect: boolean;
  retention: number;
  historyShare: boolean;
  clearedSeq: number;
  changes: Change[];
  lastChange: number;
  space?: Space;
  /** The spaces linked to this group, by id. Each is called after the group changed or ended. */
  followers: Map<string, () => void>;
  /** Cancels the scheduled expiry. */
  cancelExpiry?: () => void;
}

export interface Message {
  id: string;
  chatId: string;
  seq: number;
  /** The person who wrote it, also where the answer names the channel. */
  authorId: string;
  kind: 'text' | 'image' | 'file' | 'system' | 'op';
  body: string;
  createdAt: number;
  mediaId?: string;
  replyTo?: string;
  forwarded: boolean;
  silent: boolean;
  edited: boolean;
  deleted: boolean;
  reactions: Map<string, string[]>;
  sealed?: { fromDevice: string; copies: Map<string, string> };
  poll?: Poll;
  /** The members for whom the content is still kept. When empty, only the stub remains. */
  keptFor: Set<string>;
}

export interface Poll {
  options: number;
  multiple: boolean;
  closed: boolean;
  votes: Map<string, number[]>;
}

/** A change to a message that is stored on devices, kept until all of them have acknowledged it. */
export interface Change {
  seq: number;
  kind: 'delete' | 'react' | 'edit';
  messageId: string;
  messageSeq: number;
  userId: string;
  emoji?: string;
  on?: boolean;
  body?: string;
  /** Keys of `deviceKey`. */
  owedTo: Set<string>;
}

export interface Media {
  id: string;
  chatId: string;
  userId: string;
  mime: string;
  name: string;
  size: number;
  /** Absent once it was deleted. */
  bytes?: Bytes;
}

export interface Picture {
  mime: string;
  bytes: Bytes;
}

export type ScheduleFailure = 'blocked' | 'frozen' | 'encrypted' | 'disabled' | 'late' | 'invalid';

export interface Scheduled {
  id: string;
  chatId: string;
  userId: string;
  body: string;
  replyTo?: string;
  sendAt: number;
  failed?: ScheduleFailure;
  /** Cancels its timer. */
  cancelTimer?: () => void;
}

export interface Invite {
  id: string;
  token: string;
  userId: string;
  /** Absent for a personal invite, which opens a chat with its creator. */
  chatId?: string;
  expiresAt: number;
  maxUses: number;
  uses: number;
}

export interface Announcement {
  id: string;
  text: string;
  createdAt: string;
  expiresAt: string;
  important?: boolean;
}

export type StreamEvent =
  | { name: 'ready'; data: { callHistory: true } }
  | { name: 'conv'; data: { c: string } }
  | { name: 'typing'; data: { c: string; u: string; on: boolean } }
  | { name: 'presence'; data: { u: string; on: boolean; t: number } }
  | { name: 'sync' | 'call_history' | 'bye'; data?: undefined };

export interface EventStream {
  userId: string;
  sessionId: string;
  /** Open but silent. */
  muted: boolean;
  send(event: StreamEvent): void;
  /** Sends `bye` and closes the stream. */
  bye(): void;
  /** Cuts the connection without `bye`. */
  drop(): void;
}

/** A code that was sent to a phone number or an e-mail address. */
export interface SentCode {
  code: string;
  expiresAt: number;
  wrongTries: number;
}

export interface State {
  clock: Clock;
  limits: Limits;
  /** The code that is accepted for every sign-in. */
  code: string;
  accounts: Map<string, Account>;
  sessions: Map<string, Session>;
  accessTokens: Map<string, AccessToken>;
  codes: Map<string, SentCode>;
  twoStepTickets: Map<string, { userId: string; label: string; expiresAt: number }>;
  chats: Map<string, Chat>;
  messages: Map<string, Message>;
  media: Map<string, Media>;
  pictures: Map<string, Picture>;
  scheduled: Map<string, Scheduled>;
  invites: Map<string, Invite>;
  announcements: Announcement[];
  reports: { userId: string; at: number; body: unknown }[];
  calls: CallsState;
  history: HistoryState;
  integrations: IntegrationsState;
  streams: Set<EventStream>;
  /** Called for every event with its recipients. Simulated users listen here. */
  onEvent?: (userIds: Iterable<string>, event: StreamEvent) => void;
}

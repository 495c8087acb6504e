/**
 * The server's records that are not about messages: people, calls, invites, spaces, history.
 * They travel through the clients unchanged; fields that this app does not know stay in them.
 */
import type { ChatId, DeviceId, MessageId, UserId } from '#/base/ids';
import type { SpaceRole, SpaceType } from '#/model/records';

// --- Account and people ----------------------------------------------------------------------

export interface AccountUser {
  id: UserId;
  /** Missing for a new account, which is then asked for one. */
  name?: string;
  username?: string;
  bio?: string;
  /** Id of the picture; every new picture has a new one. */
  avatar?: string;
  phone?: string;
  email?: string;
  twoStep?: boolean;
}

/** Ways to send a sign-in code, in the order offered. */
export interface CodeChannels {
  phone: string[];
  email: string[];
}

export interface DeviceSession {
  id: string;
  /** The device's label, may be empty. */
  device: string;
  /** This device. */
  current: boolean;
  lastActive?: string;
}

export interface BotToken {
  id: string;
  label: string;
  created: string;
  lastUsed?: string;
  expires?: string;
}

export interface FoundUser {
  id: UserId;
  name: string;
  username?: string;
}

export interface PrivacyPolicy {
  presence?: 'contacts' | 'nobody';
  readReceipts?: boolean;
  calls?: 'contacts' | 'nobody';
  photo?: 'contacts' | 'nobody';
  find?: 'everyone' | 'nobody';
  storage?: 'device' | 'server';
  /** Seconds; 0 keeps messages. */
  retention?: number;
  [unknown: string]: unknown;
}

export interface Announcement {
  id: string;
  text: string;
  createdAt: string;
  expiresAt: string;
  important?: boolean;
}

// --- Conversations and messages --------------------------------------------------------------

export interface Subscriber {
  /** Replaces the user id in requests about members. */
  ref: string;
  name: string;
}

export interface ExitNotice {
  id: MessageId;
  body: string;
  senderId?: UserId;
  createdAt?: string;
  seq?: number;
}

export interface GoneChat {
  id: ChatId;
  /** Identifies this loss of the chat: it is the same text in every response. */
  at: string;
  /** "removed" keeps the row; everything else makes the device forget the chat. */
  reason: string;
}

/** One later change of a message in a chat that is kept on devices. */
export interface MessageChange {
  /** The change's own order number. */
  seq: number;
  kind: 'delete' | 'react' | 'edit';
  messageId: MessageId;
  messageSeq: number;
  userId: UserId;
  emoji?: string;
  on?: boolean;
  body?: string;
}

export interface ChangeBatch {
  changes: MessageChange[];
  /** To acknowledge once the batch is applied; 0 when there is nothing. */
  upto: number;
}

/** What the server must know of a poll to count its votes. */
export interface PollSummary {
  options: number;
  multiple: boolean;
}

export interface PollState {
  messageId: MessageId;
  /** Indexes of the options that the user chose. */
  mine: number[];
  /** Votes for each option. */
  counts: number[];
  voters: number;
  closed: boolean;
  canClose: boolean;
  multiple: boolean;
}

export interface ScheduledMessage {
  id: MessageId;
  conversationId: ChatId;
  body: string;
  replyTo?: MessageId;
  sendAt: string;
  /** Why it was not sent. */
  failed?: string;
}

export interface SearchHit {
  id: MessageId;
  conversationId: ChatId;
  seq: number;
  senderId: UserId;
  body: string;
  createdAt: string;
}

export interface MediaRecord {
  id: string;
  mime?: string;
  name?: string;
  size?: number;
}

export interface Invite {
  id: string;
  expiresAt: string;
  uses: number;
  maxUses?: number;
  creatorName?: string;
}

export interface InvitePreview {
  kind: 'group' | 'direct';
  title: string;
  inviterName: string;
  members: number;
  channel: boolean;
  joined: boolean;
  conversationId?: ChatId;
}

export interface Integration {
  id: string;
  name: string;
  lastUsedAt?: string;
}

export interface OutgoingHook {
  id: string;
  name: string;
  url: string;
  lastAt?: string;
  lastOk?: boolean;
  lastError?: string;
}

export interface Bot {
  id: UserId;
  name: string;
}

// --- History ---------------------------------------------------------------------------------

/** A transfer of history between two devices of the same user. */
export interface HistoryTransfer {
  id: string;
  state: 'asked' | 'uploading' | 'ready' | 'done' | 'cancelled';
  /** This device asked for it. */
  mine: boolean;
  /** This device sends it. */
  sending: boolean;
  /** The number of parts uploaded so far; the total once the transfer is "ready". */
  parts: number;
  /** Label of the asking device, may be empty. */
  device: string;
}

export interface GroupHistoryCandidate {
  userId: UserId;
  joinedAt: string;
  /** Device ids that can receive; none while the member can't yet. */
  devices: DeviceId[];
}

export interface GroupHistoryShareRequest {
  to: UserId;
  count: number;
  /** Base64 of the sealed lines. */
  payload: string;
  keys: { deviceId: DeviceId; body: string }[];
}

export interface GroupHistoryShare {
  id: string;
  conversationId: ChatId;
  fromUser: UserId;
  count: number;
  /** These fields are only present when the item is fetched individually. */
  fromDevice?: DeviceId;
  key?: string;
  payload?: string;
  createdAt?: string;
}

// --- Spaces ----------------------------------------------------------------------------------

export interface SpaceMember {
  userId: UserId;
  name: string;
  username?: string;
  avatar?: string;
  role: SpaceRole;
  source: 'owner' | 'direct' | 'group' | 'override';
  /** The role that the linked group gives. */
  groupRole?: SpaceRole;
  joinedAt?: string;
}

/** Somebody of a linked group whom the space removed. */
export interface ExcludedMember {
  userId: UserId;
  name: string;
  avatar?: string;
  groupRole?: SpaceRole;
}

export interface SpaceRoster {
  members: SpaceMember[];
  excluded: ExcludedMember[];
  /** How many members of linked groups could not join because the space is full. */
  noRoom: number;
}

export interface SpaceLink {
  groupId: ChatId;
  /** The group's name, may be empty. */
  title: string;
  memberRole: 'editor' | 'viewer';
  canUnlink: boolean;
}

export interface GroupSpace {
  id: ChatId;
  title: string;
  spaceType: SpaceType;
  /** Missing when the user has no access. */
  role?: SpaceRole;
  memberRole: 'editor' | 'viewer';
  canUnlink: boolean;
}

export interface GroupDashboardEntry {
  moduleId: string;
  spaceId: ChatId;
  title: string;
}

export interface PublicForm {
  formId: string;
  token: string;
  responses: number;
  closed: boolean;
}

export interface PublicFormResponse {
  id: string;
  createdAt: string;
  answers: Record<string, unknown>;
}

// --- Calls -----------------------------------------------------------------------------------

export type CallMode = 'voice' | 'video';
export type CallStatus = 'ringing' | 'accepted' | 'declined' | 'missed' | 'cancelled' | 'ended';

export interface CallParticipant {
  id: UserId;
  state: 'invited' | 'accepted' | 'declined' | 'missed' | 'busy' | 'left';
  /** The name in the media room. */
  identity: string;
}

export interface CallRecord {
  id: string;
  status: CallStatus;
  /** "connect_failed" and "media_timeout": the media never connected. */
  endReason?: string;
  /** Increases with every change, so a lower version is stale. */
  version?: number;
  group: boolean;
  role: 'caller' | 'callee';
  mode: CallMode;
  conversationId?: ChatId;
  /** A direct connection, or the media room when absent. */
  transport?: 'p2p' | 'sfu';
  /** The other person in a one-to-one call. */
  peerId?: UserId;
  /** The callee's device knows of the call. */
  delivered?: boolean;
  participants: CallParticipant[];
}

export interface ActiveCall {
  call?: CallRecord | null;
}

export interface IceSettings {
  /** Handed to the peer connection unchanged. */
  iceServers: { urls: string | string[]; username?: string; credential?: string }[];
  relayOnly: boolean;
  connectTimeoutMs: number;
}

export interface CallSignal {
  seq: number;
  kind: 'offer' | 'answer' | 'ice' | 'ice-done';
  data?: unknown;
}

export interface SignalBatch {
  signals: CallSignal[];
  /** "sfu": the call moved to the media room; "ended": nothing more will come. */
  transport: string;
}

export interface PingReport {
  path?: 'relay' | 'direct';
  connectMs: number;
}

export interface CallRoomAccess {
  url: string;
  token: string;
}

export interface CallLogEntry {
  callId: string;
  conversationId?: ChatId;
  group: boolean;
  peers: { id: string; name?: string }[];
  outcome: 'answered' | 'missed' | 'declined' | 'no_answer' | 'cancelled' | 'failed';
  dir: 'in' | 'out';
  mode: CallMode;
  startedAt: string;
  durationSec: number;
}

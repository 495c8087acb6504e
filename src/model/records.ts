/**
 * The core records: conversations and messages as the server sends them, and the rows that screens
 * render. Records are immutable, and an unchanged row keeps its identity so that screens can skip
 * it.
 */
import type { ChatId, DeviceId, MessageId, UserId } from '#/base/ids';
import type { ReactControl } from '#/crypto/types';

export type ConversationKind = 'direct' | 'group' | 'channel' | 'space';
export type StorageChoice = 'device' | 'server';
export type SpaceType = 'notes' | 'ledger' | 'draw' | 'form';
export type SpaceRole = 'owner' | 'admin' | 'editor' | 'viewer';
export type MemberRole = 'owner' | 'admin' | 'member' | 'editor' | 'viewer';
/** Both ends included. */
export type SeqRange = [from: number, to: number];
/** Emoji to the ids of the people who reacted with it. */
export type Reactions = Record<string, UserId[]>;

export interface ConversationMember {
  userId: UserId;
  name: string;
  /** Without a leading "@". */
  username?: string;
  bio?: string;
  avatar?: string;
  role: MemberRole;
  lastReadSeq: number;
  unseen?: SeqRange[];
  online?: boolean;
  lastSeen?: string;
  blocked?: boolean;
}

export interface ConversationSettings {
  /** Seconds; null follows the user's general choice. */
  retention: number | null;
  storage: StorageChoice | null;
  ownRetention?: number;
  /** What is in force; retention 0 keeps messages. */
  effective: { retention: number; storage: StorageChoice };
}

export interface Protection {
  own: boolean;
  effective: boolean;
}

export interface Conversation {
  id: ChatId;
  kind: ConversationKind;
  title: string;
  about?: string;
  avatar?: string;
  createdAt: string;
  last?: KeptMessage;
  lastSeq: number;
  unread: number;
  pinnedId?: MessageId;
  e2ee?: boolean;
  muted?: boolean;
  pinned?: boolean;
  archived?: boolean;
  hidden?: boolean;
  frozen?: boolean;
  scheduled?: number;
  scheduleFailed?: boolean;
  /** Grows when the history changes. */
  rev: number;
  protect?: Protection;
  historyShare?: boolean;
  othersOnDevice?: boolean;
  subscribers?: number;
  spaceType?: SpaceType;
  role?: SpaceRole;
  settings?: ConversationSettings;
  members: ConversationMember[];
  /** Everything up to here was cleared. */
  clearedSeq?: number;
  /** For chats stored on devices: fetch all messages again before applying later changes. */
  refetch?: boolean;
  changes?: boolean;
}

export interface MessageMedia {
  id: string;
  mime: string;
  name: string;
  /** Bytes. */
  size: number;
}

export type ServerMessageKind = 'text' | 'image' | 'file' | 'system' | 'op';

/** A message as the server sends it. */
export interface ServerMessage {
  id: MessageId;
  conversationId: ChatId;
  senderId: UserId;
  kind: ServerMessageKind;
  body: string;
  createdAt: string;
  seq: number;
  media?: MessageMedia;
  replyTo?: MessageId;
  forwarded?: boolean;
  edited?: boolean;
  deleted?: boolean;
  reactions?: Reactions;
  /** The body is sealed for end-to-end encryption. */
  enc?: boolean;
  /** The device that sealed it. */
  fromDevice?: DeviceId;
  silent?: boolean;
}

/** A message as this device keeps it: the server's record with the marks that the device adds. */
export interface KeptMessage extends ServerMessage {
  /** A sealed body was opened here; `body` then holds the opened text. */
  secure?: boolean;
  /** The sealed body, kept while it cannot be opened. */
  sealed?: string;
  /** Why it could not be decrypted. */
  sealedErr?: string;
  /** The body was a hidden control message. */
  control?: boolean;
  /** The reaction that a control row carried. */
  reaction?: ReactControl;
  /** Recipients who reported that they could not open this own message. */
  unopened?: UserId[];
  /** Set on copies handed to screens, never stored: the server no longer has it. */
  onlyHere?: boolean;
  /** Set on copies: removed on this device only. */
  goneHere?: boolean;
  /** Set on copies: this device has not opened it yet, so only its time is shown. */
  awaitsOpening?: boolean;
}

/** A picture of a person, or with `chat` of a group, channel or space. */
export interface PhotoRef {
  user: UserId | ChatId;
  id: string;
  chat?: boolean;
}

export interface SharedLocation {
  lat: number;
  lng: number;
  label?: string;
}
export interface SharedContact {
  name: string;
  phone?: string;
  email?: string;
}
export interface PollSpec {
  question: string;
  options: string[];
  multiple: boolean;
}
export interface StickerRef {
  id: string;
}
export interface LinkPreview {
  href: string;
  host: string;
  title: string;
  description?: string;
}

export type MessageKind =
  | 'text'
  | 'image'
  | 'video'
  | 'audio'
  | 'file'
  | 'location'
  | 'contact'
  | 'poll'
  | 'sticker'
  | 'system';
/** "delivered" is only used in demo chats. */
export type MessageStatus = 'sending' | 'failed' | 'sent' | 'delivered' | 'read';

/** A message as every screen sees it. */
export interface MessageRow {
  id: MessageId;
  /** "me" or a user id. */
  from: UserId;
  kind: MessageKind;
  text: string;
  /** An operation of a space; lists leave it out. */
  op?: true;
  location?: SharedLocation;
  contact?: SharedContact;
  poll?: PollSpec;
  sticker?: StickerRef;
  linkPreview?: LinkPreview;
  locked?: true;
  /** "m:ss". */
  duration?: string;
  /** When it was sent, in milliseconds. Missing until the server's copy is shown. */
  at?: number;
  secure?: true;
  mediaId?: string;
  fileName?: string;
  fileSize?: string;
  day: string;
  time: string;
  status?: MessageStatus;
  unopened?: true;
  onlyHere?: true;
  replyTo?: MessageId;
  forwarded?: true;
  /** Missing until the server took it. */
  seq?: number;
  edited?: true;
  deleted?: true;
  reactions?: Reactions;
  /** An unsent row is placed after the message with this sequence number. */
  afterSeq?: number;
  isNew?: boolean;
  /** Local address of a file that is being sent. */
  preview?: string;
  /** Permanently refused, and never sent again. */
  rejected?: boolean;
  /** Demo chats only: the name of the source, and the number of a drawn placeholder picture. */
  forwardedFrom?: string;
  scene?: number;
}

export interface MemberRead {
  id: UserId;
  seq: number;
  unseen?: SeqRange[];
}

/** A chat as every screen sees it. */
export interface ChatRow {
  id: ChatId;
  name: string;
  type: 'private' | 'group' | 'channel' | 'space';
  spaceType?: SpaceType;
  role?: SpaceRole;
  /** Spaces only: the number of the last operation. */
  lastSeq?: number;
  subscribers?: number;
  /** 0 to 359. */
  hue: number;
  unread: number;
  empty?: true;
  readSeq?: number;
  /** Messages up to this sequence number were cleared for everyone. */
  clearedSeq?: number;
  reads?: MemberRead[];
  /** Milliseconds since the epoch. */
  activity: number;
  listTime: string;
  pinnedMessageId?: MessageId;
  e2ee?: boolean;
  muted?: boolean;
  pinned?: boolean;
  archived?: boolean;
  hidden?: boolean;
  frozen?: boolean;
  scheduled?: number;
  scheduleFailed?: boolean;
  rev: number;
  blocked?: true;
  bio?: string;
  photo?: PhotoRef;
  /** With its leading "@". */
  username?: string;
  retention: number | null;
  effRetention: number;
  ownRetention: number;
  protect?: Protection;
  historyShare?: boolean;
  deviceOnly: boolean;
  othersOnDevice?: boolean;
  storageOverride: StorageChoice | null;
  /** The other members. */
  memberIds: UserId[];
  selfName?: string;
  /**
   * Groups only: who wrote the last message. The chat list finds the name in `PEOPLE`, and renders the
   * row again because this changes with it.
   */
  lastAuthor?: string;
  online?: true;
  lastSeenAt?: number;
  /** Presence text of chats without a known time. */
  lastSeen?: string;
  members?: string;
  /** "me" stands for the signed-in user, here and in `owner`. */
  admins?: UserId[];
  owner?: UserId;
  messages: MessageRow[];
  /** Known to the server; demo chats lack it. */
  live?: true;
  /** Above 0 once a page of the history was read. */
  loadedSeq: number;
  /** The user left this group or was removed from it; the row stays. */
  removed?: boolean;
  exitId?: MessageId;
  /** Who is typing, as text. */
  typing?: string;
  hasOlder?: boolean;
}

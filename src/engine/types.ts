/**
 * The messenger engine's types: what the shell hands in, what screens call, and the one record of
 * state that every part of the engine shares.
 *
 * Time is `Date.now` and `setTimeout` everywhere. Tests that need a movable clock put vitest's
 * fake timers in their place, which then move all engines of the process and the server together.
 */
import type { E2EEError } from '../crypto/E2EEError';
import type { ChangedKey, E2EE } from '../crypto/types';
import type { UnopenedReports } from '../crypto/unopenedReports';
import type {
  ChatRow,
  Conversation,
  KeptMessage,
  MemberRole,
  MessageRow,
  MessageStatus,
  ServerMessage,
  SpaceRole,
  SpaceType,
  StorageChoice,
} from '../model/records';
import type {
  ChatApi,
  ExitNotice,
  FoundUser,
  ScheduledMessage,
  ScheduleSession,
  SendSession,
  UploadBody,
} from '../net/types';
import type { LocalStore, MediaContent } from '../store/types';

// What the shell hands in

export interface IncomingMessage {
  chatId: string;
  message: KeptMessage;
  conversation: Conversation;
}

export interface WaitingMessage {
  id: string;
  /** ISO 8601. */
  sendAt: string;
}

/** Everything may change from one `update` to the next; the engine reads the latest. */
export interface EngineInput {
  api: ChatApi;
  /** Missing until the account's store was opened. */
  local?: LocalStore;
  meId?: string;
  enabled: boolean;
  /** The chat that is open on screen. */
  activeId?: string;
  setChats(change: (rows: ChatRow[]) => ChatRow[]): void;
  e2ee?: E2EE;
  /** The user can see the app: in front, not locked, not in a floating window. */
  isVisible(): boolean;
  /** True while the event stream is ready; written by the engine. */
  streamingRef?: { current: boolean };
  /** Groups that the user was removed from stay as rows that can be read. */
  keepRemoved?: boolean;
  onSignal?(): void;
  onStreamReady?(withCallHistory: boolean): void;
  onStreamClosed?(): void;
  onCallHistory?(): void;
  onIncoming?(news: IncomingMessage): void;
  onE2EEError?(error: E2EEError, chatId: string): void;
  onNotice?(text: string): void;
  onRemovedFrom?(exit: { conversation: Conversation; notice: ExitNotice }): void;
  onGone?(chatId: string, reason: string): void;
  onDeviceSchedule?(waiting: WaitingMessage[]): void;
}

// What screens call

export interface SendOptions {
  forwarded?: boolean;
  /** Given by the schedule: the message keeps the id that it waited under. */
  id?: string;
}

/** A file on its way out. The engine owns it from `sendFile` on and releases it once. */
export interface OutgoingFile {
  body: UploadBody;
  name: string;
  type: string;
  /** Bytes. */
  size: number;
  /** Local address that shows it. */
  preview?: string;
  release?(): void;
  /** Copies a source that may vanish, for later tries. */
  keep?(): Promise<{ body: UploadBody; preview?: string }>;
  /** Files of one album are posted in the order they were given. */
  batch?: string;
}

export interface FileOptions {
  forwarded?: boolean;
  replyTo?: string;
}

export interface ChatPhoto {
  bytes: Uint8Array;
  type: string;
}

export type SyncedConversation = Conversation & { syncedSeq?: number };

export interface ScheduleApi {
  scheduled(chatId: string, signal?: AbortSignal): Promise<ScheduledMessage[]>;
  scheduleSession(): ScheduleSession;
  schedule(
    chatId: string,
    id: string,
    body: string,
    sendAt: Date,
    replyTo?: string,
    mentions?: string[],
  ): Promise<ScheduledMessage>;
  reschedule(id: string, change: { body?: string; sendAt?: Date }): Promise<ScheduledMessage>;
  cancelScheduled(id: string): Promise<void>;
  sendScheduled(id: string): Promise<void>;
}

/** Operations keep their identity for the engine's whole life. */
export interface ChatOperations {
  resume(): void;
  pause(): void;

  enableE2EE(chatId: string): Promise<void>;
  acceptKeys(keys: ChangedKey[]): Promise<void>;

  typing(chatId: string): void;
  stopTyping(chatId: string): void;

  setMuted(chatId: string, muted: boolean): Promise<void>;
  setPinned(chatId: string, pinned: boolean): Promise<void>;
  setArchived(chatId: string, archived: boolean): Promise<void>;
  hideChat(chatId: string): Promise<void>;
  rename(chatId: string, title: string): Promise<void>;
  setAbout(chatId: string, about: string): Promise<void>;
  setChatPhoto(chatId: string, photo?: ChatPhoto): Promise<void>;
  setBlocked(chatId: string, userId: string, blocked: boolean): Promise<void>;
  setRetention(chatId: string, seconds: number | null): Promise<void>;
  setStorage(chatId: string, storage: StorageChoice | null): Promise<void>;
  setProtect(chatId: string, on: boolean): Promise<void>;
  setHistoryShare(chatId: string, on: boolean): Promise<void>;
  /** Unpins when `messageId` is the pinned one. */
  pin(
    chatId: string,
    messageId: string,
    pinnedId?: string,
    onError?: (error: unknown) => void,
  ): void;
  clearAll(chatId: string): Promise<void>;

  createDirect(userId: string): Promise<string>;
  createGroup(title: string, memberIds: string[], about?: string): Promise<string>;
  createChannel(title: string, about?: string): Promise<string>;
  createSpace(title: string, type: SpaceType): Promise<string>;
  acceptInvite(token: string): Promise<string>;
  addMembers(chatId: string, userIds: string[]): Promise<void>;
  removeMember(chatId: string, userId: string): Promise<void>;
  setRole(chatId: string, userId: string, role: MemberRole): Promise<void>;
  leave(chatId: string): Promise<void>;
  deleteGroup(chatId: string): Promise<void>;

  renameSpace(chatId: string, title: string): Promise<void>;
  deleteSpace(chatId: string): Promise<void>;
  leaveSpace(chatId: string): Promise<void>;
  addSpaceMembers(chatId: string, userIds: string[], role?: SpaceRole): Promise<void>;
  setSpaceRole(chatId: string, userId: string, role: SpaceRole): Promise<void>;
  removeSpaceMember(chatId: string, userId: string): Promise<void>;
  linkSpace(chatId: string, groupId: string, memberRole: 'editor' | 'viewer'): Promise<void>;
  unlinkSpace(chatId: string, groupId: string): Promise<void>;
  followGroup(chatId: string, userId: string): Promise<void>;

  /** Settles when this run of attempts has ended, whatever came of it: the row tells. */
  send(chatId: string, text: string, replyTo?: string, options?: SendOptions): Promise<void>;
  /** False when refused before sending; a notice was shown then. */
  sendFile(chatId: string, file: OutgoingFile, caption?: string, options?: FileOptions): boolean;
  cancelUpload(chatId: string, messageId: string): boolean;
  retry(chatId: string, message: MessageRow): void;
  /** `mine`: the user's reaction with this emoji is shown now. */
  react(chatId: string, messageId: string, emoji: string, seq?: number, mine?: boolean): void;
  edit(chatId: string, messageId: string, text: string): void;
  /** Deletes for everyone. */
  remove(
    chatId: string,
    messageIds: string[],
    onError?: (error: unknown) => void,
    seqOf?: (messageId: string) => number | undefined,
  ): void;
  /** True while older history may follow. */
  loadOlder(chatId: string, count?: number, signal?: AbortSignal): Promise<boolean>;
  markRead(chatId: string): void;

  removeLocal(chatId: string, messageId: string): Promise<void>;
  clearLocal(chatId: string): Promise<void>;
  forgetRemoved(chatId: string): Promise<void>;
  /** Reads chats again from the device after a backup wrote into the store. */
  reloadLocal(chatIds: string[]): Promise<void>;
  restoreContext(): { chats: SyncedConversation[]; serverNow: number | null };

  lookup(query: string): Promise<FoundUser>;
  scheduleApi: ScheduleApi;
  sendDueScheduled(): Promise<void>;
}

export interface LiveChats extends ChatOperations {
  /** The first pass of this run has put the server's list on screen. */
  live: boolean;
  /** Passes fail without any answer of the server. */
  offline: boolean;
  canCreateChannels: boolean;
}

// Work that belongs to one account

/** Binds one piece of work to the account that started it. */
export interface SendOwner {
  api: SendSession;
  /** Fires when the account's sign-in ends. */
  signal: AbortSignal;
  /** Throws an abort error once the account changed; call it after every wait. */
  check(): void;
  valid(): boolean;
}

/** As `SendOwner`, and bound to the store and the queues that it began with. */
export interface AccountWork extends SendOwner {
  /** Identifies the sign-in; the same for all work of one account session. */
  account: AbortSignal;
  me: string;
  store?: LocalStore;
  /** Undelivered reactions. */
  box?: ReactionOutbox;
  outbox?: Outbox;
  reads: ReadQueue;
  schedule?: DeviceSchedule;
  enc?: E2EE;
}

// Queues that survive a restart

/** One unsent message, or one unsent operation of a space. */
export interface OutboxItem {
  chatId: string;
  id: string;
  /** The body as it will be posted. */
  text: string;
  /** ISO 8601. */
  createdAt: string;
  replyTo?: string;
  forwarded?: boolean;
  /** An encrypted file that is uploaded already: the text is its payload. */
  mediaId?: string;
  /** Refused for good: shown, never sent again. */
  rejected?: boolean;
  /** The chat's last sequence number when the message was written. */
  afterSeq?: number;
}

export interface Outbox {
  add(item: OutboxItem): Promise<void>;
  /** Adds unless it is there already; fails when the one there differs. */
  keep(item: OutboxItem, check: () => void): Promise<void>;
  remove(id: string): Promise<void>;
  reject(id: string): Promise<void>;
  dropChat(chatId: string): Promise<void>;
  forget(ids: Iterable<string>): Promise<void>;
  place(lastSeqOf: (chatId: string) => number | undefined): Promise<void>;
  list(): Promise<OutboxItem[]>;
}

/** How far the user has read each chat, until the server knows. */
export interface ReadQueue {
  /** Never rejects. */
  load(): Promise<void>;
  mark(chatId: string, seq: number): void;
  settle(chatId: string, seq: number): void;
  pending(): ReadonlyMap<string, number>;
}

export interface DueRead {
  send(signal: AbortSignal): Promise<unknown>;
  /** False: the server refused it for good. */
  settle(ok: boolean): void;
}

export interface ReadSender {
  wake(): void;
  stop(): void;
}

export interface ReactionRequest {
  chatId: string;
  msgId: string;
  seq: number;
  emoji: string;
  on: boolean;
  /** The chat was end-to-end encrypted when the user reacted. */
  sealed?: true;
}

export interface ReactionOutboxEntry extends ReactionRequest {
  /** Also the id of the sealed message that carries it; new with every change. */
  id: string;
  /** What the others last knew. */
  was: boolean;
}

export interface ReactionOutbox {
  list(): Promise<ReactionOutboxEntry[]>;
  set(request: ReactionRequest): Promise<ReactionOutboxEntry>;
  done(entry: ReactionOutboxEntry): Promise<void>;
  /** False when it was gone already. */
  drop(entry: ReactionOutboxEntry): Promise<boolean>;
  dropChat(chatId: string): Promise<void>;
}

/** All reaction requests of one sign-in, one at a time. */
export interface ReactionSender {
  readonly retryAt: number;
  /** False: not run, because the server asked to wait. */
  send(signal: AbortSignal, job: () => Promise<void>): Promise<boolean>;
}

export type DeviceScheduleFailure = 'missed' | 'blocked' | 'frozen';

export interface DeviceScheduleEntry {
  /** The message will be sent under this id. */
  id: string;
  chatId: string;
  body: string;
  replyTo?: string;
  /** ISO 8601. */
  sendAt: string;
  failed?: DeviceScheduleFailure;
}

export interface ScheduleTarget {
  blocked: boolean;
  frozen: boolean;
}

/** Puts the message into the outbox and gives back what starts sending it. */
export type HandOff = (entry: DeviceScheduleEntry) => Promise<() => void>;

/** Messages of encrypted chats that wait on this device for their time. */
export interface DeviceSchedule {
  list(): Promise<DeviceScheduleEntry[]>;
  put(entry: DeviceScheduleEntry): Promise<void>;
  /** A field given as undefined is removed. */
  update(id: string, patch: Partial<DeviceScheduleEntry>): Promise<void>;
  remove(id: string): Promise<void>;
  dropChat(chatId: string): Promise<void>;
  /** True when an entry was sent, failed or dropped. */
  runDue(
    now: () => number,
    target: (chatId: string) => ScheduleTarget | undefined,
    handOff: HandOff,
    check: () => void,
  ): Promise<boolean>;
  /** False when the entry is gone. */
  sendNow(id: string, handOff: HandOff, check: () => void): Promise<boolean>;
}

/** Runs jobs in order, a fixed number at a time; a waiting one can be cancelled. */
export interface JobQueue {
  readonly active: number;
  readonly waiting: number;
  run<T>(job: () => Promise<T>, signal?: AbortSignal): Promise<T>;
}

// The history of the open chat

export interface HistoryCache {
  /** Pages that the user loaded, oldest first. */
  msgs: KeptMessage[];
  /** The newest messages as last read, oldest first. */
  recent: KeptMessage[];
  /** Where `recent` begins. */
  floor?: number;
  /** Nothing older is left. */
  exhausted: boolean;
}

export interface HistoryPage {
  messages: KeptMessage[];
  /** The source has nothing older. A page may be short, or empty, without being the last one. */
  end: boolean;
}

/** Reads up to `size` messages below a sequence number; 0 asks for the newest. */
export type PageReader = (before: number) => Promise<HistoryPage>;

export interface ChatHistory {
  id: string;
  messages: KeptMessage[];
  hasOlder?: boolean;
}

// The shared state

export interface UnsentMessage {
  chatId: string;
  text: string;
  replyTo?: string;
  forwarded?: boolean;
  mediaId?: string;
}

/**
 * What the engine knows about the account's chats, by chat id unless a line says otherwise.
 * A stopping run empties all of it but `paused`.
 */
export interface EngineState {
  /** The newest record of every chat, as of the last pass. */
  knownChats: Map<string, Conversation>;
  /** `lastSeq` of the saved list, until the first pass. */
  restoredLastSeq: Map<string, number>;
  /** The `rev` at which the history on screen was read; without it the next pass reads it again. */
  loadedRev: Map<string, number>;
  historyPages: Map<string, HistoryCache>;
  /** The highest sequence number that this device has pulled. */
  fetchedSeq: Map<string, number>;
  /** The newest stored message. */
  devicePreviews: Map<string, KeptMessage>;
  /** Messages removed on this device only. */
  goneLists: Map<string, Set<string>>;
  /** The server's clear point that the store already follows. */
  appliedClear: Map<string, number>;
  /** ISO time of the newest message that was cleared here. */
  clearedActivity: Map<string, string>;
  /** Groups that the user is no longer in. */
  removedChats: Map<string, Conversation>;
  /** The user is leaving or deleting these right now. */
  leaving: Set<string>;
  /** Encrypted chats whose switch to device storage was asked for. */
  deviceSwitchAsked: Set<string>;
  seenLastSeq: Map<string, number>;
  /** Ids of hidden control messages, received or sent. */
  handledControlIds: Set<string>;
  /** How far locked rows were searched for reports. */
  reportScanSeq: Map<string, number>;
  /** By message id: deliveries that ended without success and without refusal. */
  unsentRetry: Map<string, UnsentMessage>;
  /** Some of them met no server: they go out again as soon as a pass has reached it. */
  resendDue?: boolean;
  /** The outbox could not be read; no resend before `until`. */
  resendBackoff?: { failures: number; until: number };
  /** Raised by every local change of rows, so that a pass that read before it is not shown. */
  localEdits: number;
  /** The next pass shows its rows even if the list is the same. */
  forceMerge: boolean;
  goneCheckDue: boolean;
  paused: boolean;
}

/** The queues of the current store; new ones come with a new store. */
export interface StoreQueues {
  reads: ReadQueue;
  outbox?: Outbox;
  schedule?: DeviceSchedule;
  reactions?: ReactionOutbox;
}

/** What every part of the engine is made with. Read its fields anew after every wait. */
export interface Engine {
  readonly input: EngineInput;
  readonly state: EngineState;
  readonly queues: StoreQueues;
  /** Reports to send about messages that did not open here. */
  readonly unopened: UnopenedReports;
  readonly parts: EngineParts;
  readonly live: boolean;

  /** Throws nothing: ask `valid()` or `check()` of the result. */
  sendOwner(): SendOwner;
  /** Nothing while the engine is off or nobody is signed in. */
  captureAccountWork(): AccountWork | undefined;

  /** Runs a pass that reads the whole list. */
  kickPass(): void;
  /** Counts a local change; call it once more when the server has answered. */
  countEdit(): void;
  /** Changes one row and counts it. Return the same row to change nothing. */
  changeChat(chatId: string, change: (row: ChatRow) => ChatRow): void;
  changeMessage(chatId: string, messageId: string, change: (row: MessageRow) => MessageRow): void;
  /** A stored message changed: puts it into caches, preview and row. */
  showStored(chatId: string, message: KeptMessage): void;
  notice(text: string): void;
}

/** Nothing when the file can't be read any more. */
export type ReadMedia = () => Promise<MediaContent | undefined>;

/** The text road, parts of which files and the schedule use too. */
export interface TextSending {
  send(
    chatId: string,
    text: string,
    replyTo?: string,
    options?: SendOptions,
    /** From the schedule, which has put the message into the outbox already. */
    handedOff?: SendOwner,
  ): Promise<void>;
  /** Joins the delivery of the same message that is running. */
  startDelivery(
    chatId: string,
    id: string,
    message: Omit<UnsentMessage, 'chatId'>,
    owner?: SendOwner,
  ): Promise<void>;
  resendUnsent(): Promise<void>;
  /** Stores an accepted own message where the chat keeps its history on devices. */
  keepOwnCopy(
    chatId: string,
    message: KeptMessage,
    check: () => void,
    readMedia?: ReadMedia,
  ): Promise<void>;
  sendSealedMessage(
    chat: Conversation,
    id: string,
    body: string,
    owner: SendOwner,
    options: { replyTo?: string; forwarded?: boolean; mediaId?: string },
  ): Promise<ServerMessage>;
  /** A row that has its sequence number never becomes "failed". */
  setSendStatus(chatId: string, id: string, status: MessageStatus, rejected?: boolean): void;
  markSent(chatId: string, id: string, seq: number): void;
  lastSeqOf(chatId: string): number | undefined;
  /** Puts a new own row behind everything that is shown and moves the chat up. */
  showOwn(chatId: string, row: MessageRow): void;
  /** Waits until the server wants this message again; false when that is too far off. */
  waitHeld(owner: SendOwner, id: string, signal?: AbortSignal): Promise<boolean>;
  /** Nothing: not worth another try now. */
  retryDelay(error: unknown, attempt: number, id: string): number | undefined;
  /** Forgets the wait that the server asked for. */
  dropHold(id: string): void;
  /** The user removed this message: if it was not sent yet, it must not go out any more. */
  giveUp(messageId: string): void;
  /** The run ends: waits and counts start anew. */
  reset(): void;
}

export interface FileSending {
  sendFile: ChatOperations['sendFile'];
  cancelUpload: ChatOperations['cancelUpload'];
  /** Tries a failed file again; false when this message is no file of this run. */
  retry(chatId: string, messageId: string): boolean;
  /** The message goes from this device: ends its upload and frees its preview. */
  discard(messageId: string): void;
  releasePreview(messageId: string): void;
  /** The chat's content goes from this device: what was not uploaded yet is given up. */
  releaseChat(chatId: string): void;
  /** The account changed or the engine ends. */
  cancelAll(): void;
}

export interface Typing {
  typing(chatId: string): void;
  stopTyping(chatId: string): void;
  /** Another member types or has stopped. */
  note(chatId: string, userId: string, on: boolean): void;
  clear(): void;
}

export interface Reactions {
  react: ChatOperations['react'];
  /** Starts delivering what waits; every pass calls it. */
  flushReactionOutbox(): Promise<void>;
  /** The user is back: waits end, but for those that the server asked for. */
  retryNow(): void;
  /** Puts the deletion mark in place of the stored copy. */
  deleteStored(chatId: string, messageId: string, seq: number): Promise<void>;
}

export interface Scheduling {
  scheduleApi: ScheduleApi;
  sendDueScheduled(): Promise<void>;
  /** Reads the device schedule again and shows its counts in the rows. */
  refresh(valid?: () => boolean): Promise<void>;
  /** As last read. */
  entries(): readonly DeviceScheduleEntry[];
  /** The engine is off, or has no store. */
  clear(): void;
}

export interface EngineParts {
  texts: TextSending;
  files: FileSending;
  typing: Typing;
  reactions: Reactions;
  scheduling: Scheduling;
}

/** Types for account-bound work, the queues that survive a restart, and the history cache. */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { Wait } from '#/base/wait';
import type { E2EE } from '#/crypto/types';
import type { KeptMessage } from '#/model/records';
import type { SendSession } from '#/net/types';
import type { LocalStore } from '#/store/types';
import type { SenderChoices } from './liveChats.types';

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
  me: UserId;
  store?: LocalStore;
  /** Undelivered reactions. */
  box?: ReactionOutbox;
  outbox: Outbox;
  reads: ReadQueue;
  schedule?: DeviceSchedule;
  enc?: E2EE;
}

// Queues that survive a restart

/** What is posted: a text, or the payload of an encrypted file that is uploaded already. */
export interface OutgoingText extends SenderChoices {
  id: MessageId;
  chatId: ChatId;
  /** The body as it will be posted. */
  text: string;
  /** The uploaded file. */
  mediaId?: string;
}

/** One unsent message, or one unsent operation of a space. */
export interface OutboxItem extends OutgoingText {
  /** ISO 8601. */
  createdAt: string;
  /** Refused for good: shown, never sent again. */
  rejected?: boolean;
  /** The chat's last sequence number when the message was written. */
  afterSeq?: number;
  /** The file that is sent with the text. Such a message is not among the texts of a run. */
  file?: UnsentFile;
}

/** What a later start of the app needs to know of an unsent file, besides its bytes. */
export interface UnsentFile {
  name: string;
  type: string;
  /** Bytes. */
  size: number;
  /** Files of one album are posted in the order they were given. */
  batch?: string;
  /** How many uploads have begun since the user last asked for it. */
  uploads: number;
  uploaded?: UploadedFile;
}

export interface UploadedFile {
  mediaId: string;
  /** Only for a file that was encrypted before its upload. */
  key?: string;
}

/** How far the sending of an entry has come. An app that starts again begins anew. */
export interface SendProgress {
  /**
   * - undefined: it waits to be sent.
   * - "held": it is still being saved.
   * - "sending": its delivery runs.
   * - "left": it failed, and is left to the user's retry.
   * - "stopped": the same, and no return to the app resends it: its file can't be read any more, or
   *   its upload broke off too often.
   */
  state?: 'held' | 'sending' | 'left' | 'stopped';
  /** How often it was resent automatically. */
  resends?: number;
  /** The storage was full, and no pass resends the entry until then. */
  pause?: Wait;
  /** The store has a copy of its file. */
  isKept?: boolean;
  /** Later files don't wait for it: it takes too long, or has arrived. */
  isLate?: boolean;
}

export interface OutboxEntry extends OutboxItem, SendProgress {}

export interface FileEntry extends OutboxEntry {
  file: UnsentFile;
}

/**
 * The list in memory counts, and the store follows it. A change that the store can't take rejects, but
 * stays in memory and is written with the next one, or by `save`.
 */
export interface Outbox {
  /** Reads what an earlier start of the app left. Does nothing once that has worked. */
  load(): Promise<void>;
  /** Oldest first. */
  entries(): readonly OutboxEntry[];
  add(item: OutboxItem, progress?: SendProgress): Promise<void>;
  /** Changes what is known of the sending, in memory only. */
  mark(id: MessageId, progress: SendProgress): void;
  /** Saves what the store has not taken yet. Never rejects. */
  save(): Promise<void>;
  /**
   * Stores a scheduled item, and fails when another one with its id is there. It is sent once it is
   * added, or after the app has started again and no schedule lists it any more.
   */
  keep(item: OutboxItem, check: () => void): Promise<void>;
  update(id: MessageId, change: (item: OutboxItem) => OutboxItem): Promise<void>;
  remove(id: MessageId): Promise<void>;
  /** As `remove`, but takes effect once it is stored. */
  discard(id: MessageId): Promise<void>;
  reject(id: MessageId): Promise<void>;
  dropChat(chatId: ChatId): Promise<void>;
  forget(ids: Iterable<MessageId>): Promise<void>;
  place(lastSeqOf: (chatId: ChatId) => number | undefined): Promise<void>;
  list(): Promise<readonly OutboxEntry[]>;
}

/** How far the user has read each chat, until the server knows. */
export interface ReadQueue {
  /** Never rejects. */
  load(): Promise<void>;
  mark(chatId: ChatId, seq: number): void;
  settle(chatId: ChatId, seq: number): void;
  pending(): ReadonlyMap<ChatId, number>;
}

export interface DueRead {
  send(signal: AbortSignal): Promise<unknown>;
  /** `ok` is false if the server refused the mark for good. */
  settle(ok: boolean): void;
}

export interface ReadSender {
  wake(): void;
  stop(): void;
}

export interface ReactionRequest {
  chatId: ChatId;
  msgId: MessageId;
  seq: number;
  emoji: string;
  on: boolean;
  /** The chat was end-to-end encrypted when the user reacted. */
  sealed?: true;
}

export interface ReactionOutboxEntry extends ReactionRequest {
  /** Also the id of the sealed message that carries it; new with every change. */
  id: MessageId;
  /** The last state that was delivered to the other members. */
  was: boolean;
}

export interface ReactionOutbox {
  list(): Promise<ReactionOutboxEntry[]>;
  set(request: ReactionRequest): Promise<ReactionOutboxEntry>;
  done(entry: ReactionOutboxEntry): Promise<void>;
  /** False when it was gone already. */
  drop(entry: ReactionOutboxEntry): Promise<boolean>;
  dropChat(chatId: ChatId): Promise<void>;
}

/** All reaction requests of one sign-in, one at a time. */
export interface ReactionSender {
  /** The wait that the server asked for. */
  readonly wait: Wait;
  /** Returns false without running the job while the server's Retry-After lasts. */
  send(signal: AbortSignal, job: () => Promise<void>): Promise<boolean>;
}

export type DeviceScheduleFailure = 'missed' | 'blocked' | 'frozen';

export interface DeviceScheduleEntry {
  /** The message will be sent under this id. */
  id: MessageId;
  chatId: ChatId;
  body: string;
  replyTo?: MessageId;
  /** ISO 8601. */
  sendAt: string;
  failed?: DeviceScheduleFailure;
}

export interface ScheduleTarget {
  blocked: boolean;
  frozen: boolean;
}

/** Puts the message into the outbox, and returns a function that starts sending it. */
export type HandOff = (entry: DeviceScheduleEntry) => Promise<() => void>;

/** Messages of encrypted chats that wait on this device for their time. */
export interface DeviceSchedule {
  list(): Promise<DeviceScheduleEntry[]>;
  put(entry: DeviceScheduleEntry): Promise<void>;
  /** A field given as undefined is removed. False when the entry is gone. */
  update(id: MessageId, patch: Partial<DeviceScheduleEntry>): Promise<boolean>;
  /** False when the entry is gone. */
  remove(id: MessageId): Promise<boolean>;
  dropChat(chatId: ChatId): Promise<void>;
  /** True when an entry was sent, failed or dropped. */
  runDue(
    now: () => number,
    target: (chatId: ChatId) => ScheduleTarget | undefined,
    handOff: HandOff,
    check: () => void,
  ): Promise<boolean>;
  /** False when the entry is gone. */
  sendNow(id: MessageId, handOff: HandOff, check: () => void): Promise<boolean>;
}

/** Runs jobs in order, a fixed number at a time; a waiting one can be cancelled. */
export interface JobQueue {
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
  id: ChatId;
  messages: KeptMessage[];
  hasOlder?: boolean;
}

/** The state that all parts of the engine share, and the interfaces between those parts. */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { Wait } from '#/base/wait';
import type { UnopenedReports } from '#/crypto/unopenedReports';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import type { E2eePinCache, MediaContent } from '#/store/types';
import type { ChatOperations, EngineInput, ScheduleApi } from './liveChats.types';
import type { Outdated } from './outdated';
import type {
  AccountWork,
  DeviceSchedule,
  DeviceScheduleEntry,
  HistoryCache,
  Outbox,
  OutboxEntry,
  OutboxItem,
  ReactionOutbox,
  ReadQueue,
  SendOwner,
} from './queues.types';
import type { KeptFiles } from './sending/keptFiles';
import type { SendHolds } from './sending/sendHolds';
import type { ShownChange, UnansweredChanges } from './sync/unansweredChanges';

/**
 * What the engine knows about the account's chats. Everything except `paused` is reset when a run
 * stops.
 */
export interface EngineState {
  /** The newest record of every chat, as of the last pass. */
  knownChats: Map<ChatId, Conversation>;
  /** The saved list, which stands in until the first pass. */
  restoredChats: Map<ChatId, Conversation>;
  readonly outdated: Outdated;
  readonly unanswered: UnansweredChanges;
  historyPages: Map<ChatId, HistoryCache>;
  /** The highest sequence number that this device has pulled. */
  fetchedSeq: Map<ChatId, number>;
  /** The newest stored message. */
  devicePreviews: Map<ChatId, KeptMessage>;
  /** Messages removed on this device only. */
  goneLists: Map<ChatId, Set<MessageId>>;
  /** The server's clear point that the store already follows. */
  appliedClear: Map<ChatId, number>;
  /** ISO time of the newest message that was cleared here. */
  clearedActivity: Map<ChatId, string>;
  /** How far these chats were cleared here. */
  clearedThrough: Map<ChatId, number>;
  /** Groups that the user is no longer in. */
  removedChats: Map<ChatId, Conversation>;
  /** The user is leaving or deleting these right now. */
  leaving: Set<ChatId>;
  /** Encrypted chats whose switch to device storage was asked for. */
  deviceSwitchAsked: Set<ChatId>;
  /** Chats whose mark as read was new. If such a chat is open, the reason was that the user sees it. */
  newlyMarked: Set<ChatId>;
  seenLastSeq: Map<ChatId, number>;
  /** Ids of hidden control messages, received or sent. */
  handledControlIds: Set<MessageId>;
  /** How far locked rows were searched for reports. */
  reportScanSeq: Map<ChatId, number>;
  /** The locked messages of accepted devices are being opened, or could not be; no try during the wait. */
  openingBackoff?: { failures: number; wait: Wait };
  paused: boolean;
}

/** The queues of the current store; new ones come with a new store. */
export interface StoreQueues {
  reads: ReadQueue;
  outbox: Outbox;
  keptFiles?: KeptFiles;
  schedule?: DeviceSchedule;
  reactions?: ReactionOutbox;
}

/**
 * What every part of the engine is given. Its fields may change, so read them again after an await.
 */
export interface Engine {
  readonly input: EngineInput;
  readonly state: EngineState;
  readonly queues: StoreQueues;
  /** Reports to send about messages that did not open here. */
  readonly unopened: UnopenedReports;
  readonly parts: EngineParts;
  /** Which chats are encrypted, whatever the server says. Undefined while the engine is stopped. */
  readonly pins?: E2eePinCache;
  readonly live: boolean;
  /** The last pass failed. */
  readonly isSyncFailing: boolean;

  /** Never throws; call `valid()` or `check()` on the result. */
  sendOwner(): SendOwner;
  /** Undefined while the engine is disabled or nobody is signed in. */
  captureAccountWork(): AccountWork | undefined;

  /** Up to here, all messages of a device-kept chat are stored, or were cleared on this device. */
  storedSeq(chatId: ChatId): number;
  /** Erases the chat's last message from the saved list, if it was removed or cleared here. */
  eraseSaved(chatId: ChatId): Promise<void>;
  /** Saves the list again after a restore, because the store may have been erased before it. */
  rewriteSaved(): Promise<void>;
  /** Runs a pass that reads this chat again, or the whole list. */
  kickPass(chatId?: ChatId): void;
  /** Makes the next pass reload the chat, which replaces an optimistic change that failed. */
  reloadChat(chatId: ChatId): void;
  /**
   * Shows a change that a pass may not have read yet: it stays until one has that began after the
   * change was answered. It may be applied again at any time.
   */
  showChange(key: string, chatId: ChatId, change: (row: ChatRow) => ChatRow): ShownChange;
  /** Changes one row now. Return the same row to change nothing. */
  changeChat(chatId: ChatId, change: (row: ChatRow) => ChatRow): void;
  changeMessage(
    chatId: ChatId,
    messageId: MessageId,
    change: (row: MessageRow) => MessageRow,
  ): void;
  /** A stored message changed: puts it into caches, preview and row. */
  showStored(chatId: ChatId, message: KeptMessage): void;
  notice(text: string): void;
}

/** Resolves to undefined if the file can't be read any more. */
export type ReadMedia = () => Promise<MediaContent | undefined>;

export interface TextSending {
  send: ChatOperations['send'];
  /** Shows and sends a text that the schedule has put into the outbox. */
  sendKept(item: OutboxItem, owner: SendOwner): void;
  /** The user retries a failed text. */
  retry(chatId: ChatId, message: MessageRow): void;
  /** The server has answered, so what could not reach it goes out. */
  sendWaiting(): void;
  /** A text waits that could go out if the server can be reached. */
  isDue(): boolean;
  /** Resends what was left to the user, a few times. After an outage these are counted anew. */
  retryLeft(isAfterOutage: boolean): void;
  /** The same after a short delay, unless the run has stopped by then. */
  retryLeftSoon(runStop: AbortSignal): void;
}

export interface FileSending {
  sendFile: ChatOperations['sendFile'];
  cancelUpload: ChatOperations['cancelUpload'];
  /** The user retries a failed file. Returns false if the message isn't one. */
  retry(messageId: MessageId): boolean;
  /** Reads the outbox, and finds out which of its files the store has. */
  restore(): Promise<readonly OutboxEntry[]>;
  /** Sends the files that wait. Whatever sends the texts that wait calls it too. */
  startDue(): void;
  isDue(): boolean;
  /** The user leaves the app, which may end at any time: stores the unsent files. */
  keepAll(): void;
  /** The message was removed here or for everyone: cancels its upload and releases its preview. */
  discard(messageId: MessageId): void;
  /** The history shows these messages, so they have left the outbox. Their previews stay. */
  releaseSent(ids: ReadonlySet<MessageId>): void;
  /**
   * The chat was cleared or removed on this device: cancels its unsent files, or only these, and
   * releases its previews.
   */
  releaseChat(chatId: ChatId, ids?: ReadonlySet<MessageId>): void;
  /** The account changed or the engine ends. */
  cancelAll(): void;
}

export interface Typing {
  typing(chatId: ChatId): void;
  stopTyping(chatId: ChatId): void;
  /** Another member types or has stopped. */
  noteTyping(chatId: ChatId, userId: UserId, on: boolean): void;
  clear(): void;
}

export interface Reactions {
  react: ChatOperations['react'];
  /** Starts delivering the reaction outbox. Every pass calls it. */
  flushReactionOutbox(): Promise<void>;
  /** The user returned to the app: ends all back-offs, except for a server's Retry-After. */
  retryNow(): void;
}

export interface Scheduling {
  scheduleApi: ScheduleApi;
  sendDueScheduled(): Promise<void>;
  /** Reads the device schedule again and shows its counts in the rows. Never rejects. */
  refresh(valid?: () => boolean): Promise<void>;
  /** The entries as `refresh` last read them. */
  entries(): readonly DeviceScheduleEntry[];
  /** The chats of the messages on the server, which the user must have listed to change one. */
  readonly chatOf: Map<MessageId, ChatId>;
  /** Called when the engine is disabled or has no store. */
  clear(): void;
}

export interface EngineParts {
  holds: SendHolds;
  texts: TextSending;
  files: FileSending;
  typing: Typing;
  reactions: Reactions;
  scheduling: Scheduling;
}

/** The one record of state that every part of the engine shares, and what the parts offer one another. */
import type { UnopenedReports } from '#/crypto/unopenedReports';
import type { ChatRow, Conversation, KeptMessage, MessageRow } from '#/model/records';
import type { MediaContent } from '#/store/types';
import type { ChatOperations, EngineInput, ScheduleApi, SendOptions } from './liveChats.types';
import type {
  AccountWork,
  DeviceSchedule,
  DeviceScheduleEntry,
  HistoryCache,
  Outbox,
  ReactionOutbox,
  ReadQueue,
  SendOwner,
} from './queues.types';
import type { SendHolds } from './sending/sendHolds';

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
  /** The resend loop is running. */
  isResending?: boolean;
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
  /** The last pass failed. */
  readonly isSyncFailing: boolean;

  /** Throws nothing: ask `valid()` or `check()` of the result. */
  sendOwner(): SendOwner;
  /** Nothing while the engine is off or nobody is signed in. */
  captureAccountWork(): AccountWork | undefined;

  /** Runs a pass that reads the whole list. */
  kickPass(): void;
  /** Makes the next pass reload the chat, which replaces an optimistic change that failed. */
  reloadChat(chatId: string): void;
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

export interface TextSending {
  send(
    chatId: string,
    text: string,
    replyTo?: string,
    options?: SendOptions,
    /** Given by the schedule, which has put the message into the outbox already. */
    scheduledOwner?: SendOwner,
  ): Promise<void>;
  /** If this message is being delivered already, waits for that delivery instead. */
  startDelivery(id: string, message: UnsentMessage, owner?: SendOwner): Promise<void>;
  resendUnsent(): Promise<void>;
  /** Called after an outage: resends that couldn't reach the server don't count against the limit. */
  resetResendCounts(): void;
  /** The user removed this message, so it must not be sent any more. */
  cancel(messageId: string): void;
  /** Called when the run stops. */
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
  holds: SendHolds;
  texts: TextSending;
  files: FileSending;
  typing: Typing;
  reactions: Reactions;
  scheduling: Scheduling;
}

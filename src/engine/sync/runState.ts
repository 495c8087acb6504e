/** What one run of the engine remembers between its passes. By chat id unless a line says otherwise. */

import type { ChatId } from '#/base/ids';
import { serverWait } from '#/base/retry';
import { longerWait, type Wait, waitFor } from '#/base/wait';
import type { Attachment, PulledChat } from '#/engine/device/pulledChat';
import type { ReadQueue, ReadSender, SendOwner } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import type { RetryHold } from '#/net/http/readPolicy';
import type { SyncLoop } from '#/net/stream/syncLoop';
import { createPins } from '#/store/pins';
import type { E2eePinCache } from '#/store/types';
import type { HistoryRead } from './historyReads';
import type { ListMemo } from './listReading';
import { createSavedList, type SavedList } from './savedList';

/** By then the event stream is usually open. */
export const STREAM_OPENS_MS = 5000;

export interface SyncRun {
  readonly owner: SendOwner;
  /** Fires when the run stops: whatever arrives afterwards is dropped. */
  readonly signal: AbortSignal;
  readonly retryHold: RetryHold;
  readonly loop: SyncLoop;
  readonly readSender: ReadSender;
  readonly pins: E2eePinCache;
  readonly savedList: SavedList;
  /** Resolves when the saved list was shown or found missing. The first pass waits for it. */
  firstPaint: Promise<void>;
  /** The saved list could not be read; the next pass tries again. */
  isPaintDue: boolean;
  /** The first pass has shown its rows. */
  live: boolean;
  /** Failed passes in a row. */
  failures: number;
  /** The last pass got no answer, so an answer to any other request starts the next one. */
  isAwaitingAnswer: boolean;
  /** The event stream is ready. */
  streaming: boolean;
  /**
   * Acknowledging news changes the list, which is read again when the stream opens. Until then, or
   * until this wait is over, nothing is acknowledged, so that the second answer is "unchanged".
   */
  ackWait: Wait;
  /** How often the stream became ready. Presence in the rows is only valid for one connection. */
  connections: number;

  /** The next pass reads these chats again. */
  changedIds: Set<ChatId>;
  listMemo?: ListMemo;
  /** The last list with encryption pins applied, and its version that reuses unchanged objects. */
  listSeen?: { pinned: Conversation[]; list: Conversation[] };
  /** The list as it was saved, until the first pass. */
  restoredList?: Conversation[];

  lastPublished?: Conversation[];
  /** The newest message of others, in chats whose messages are not opened yet. */
  unannounced: Map<ChatId, KeptMessage>;
  dayStamp: string;
  /** The unsent messages are not shown yet, or could not be read; the next pass tries again. */
  isOutboxUnread: boolean;
  exitAsked: Set<ChatId>;

  pruneGaps: Map<ChatId, Wait>;
  removedPreviewLoaded: Set<ChatId>;
  /** The last pass has ended before it got to these. */
  leftChats: ChatId[];
  /** Messages that are not stored or not acknowledged yet. */
  pulled: Map<ChatId, PulledChat>;
  /** The attachments that are being downloaded. */
  keeping: Map<ChatId, Attachment>;
  deviceFailures: Map<ChatId, DeviceFailure>;
  mediaFailures: Map<ChatId, DeviceFailure>;
  notKeptShown: boolean;

  readsToSend: Map<ChatId, number>;
  /** Accepted by the server since the last pass began: its list may not show them yet. */
  readsConfirmed: Map<ChatId, number>;
  /** The read queue that `readsToSend` and `readsConfirmed` belong to. */
  queueSeen: ReadQueue;
  lastPassOpenId?: ChatId;
  /** The reads of chats that the server keeps, newest last, until they have succeeded. */
  historyReads: HistoryRead[];
  /** The pass that waits for the open chat's history goes on, if it is no longer needed. */
  checkWaiting?(): void;
  reportInFlight: boolean;
  pausesLoaded: boolean;
}

/** Delays the next pass and all read marks if the server has asked for it. */
export function holdFor({ retryHold, loop }: SyncRun, error: unknown): void {
  retryHold.wait = longerWait(retryHold.wait, serverWait(error));
  loop.holdDuring(retryHold.wait);
}

export const today = () => new Date().toDateString();

/** The back-off of a chat whose messages or attachments could not be pulled. */
export interface DeviceFailure {
  /** Consecutive failures. */
  count: number;
  wait: Wait;
  isUnanswered: boolean;
}

type Fixed = 'owner' | 'signal' | 'retryHold' | 'loop' | 'readSender';

export function createRunState(engine: Engine, parts: Pick<SyncRun, Fixed>): SyncRun {
  return {
    ...parts,
    pins: createPins(),
    savedList: createSavedList(() => engine.state),
    firstPaint: Promise.resolve(),
    isPaintDue: false,
    live: false,
    failures: 0,
    isAwaitingAnswer: false,
    streaming: false,
    ackWait: waitFor(STREAM_OPENS_MS),
    connections: 0,
    changedIds: new Set(),
    unannounced: new Map(),
    dayStamp: today(),
    isOutboxUnread: false,
    exitAsked: new Set(),
    pruneGaps: new Map(),
    removedPreviewLoaded: new Set(),
    leftChats: [],
    pulled: new Map(),
    keeping: new Map(),
    deviceFailures: new Map(),
    mediaFailures: new Map(),
    notKeptShown: false,
    historyReads: [],
    readsToSend: new Map(),
    readsConfirmed: new Map(),
    queueSeen: engine.queues.reads,
    reportInFlight: false,
    pausesLoaded: false,
  };
}

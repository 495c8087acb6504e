/**
 * The engine's public interface: the input that the shell gives it, and the operations that screens
 * call. The engine only uses `Date.now` and `setTimeout` for time, so fake timers move all engines
 * of a test and the server together.
 */
import type { E2EEError } from '#/crypto/E2EEError';
import type { ChangedKey, E2EE } from '#/crypto/types';
import type {
  ChatRow,
  Conversation,
  KeptMessage,
  MemberRole,
  MessageRow,
  SpaceRole,
  SpaceType,
  StorageChoice,
} from '#/model/records';
import type {
  ChatApi,
  ExitNotice,
  FoundUser,
  ScheduledMessage,
  ScheduleSession,
  UploadBody,
} from '#/net/types';
import type { LocalStore } from '#/store/types';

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
  /** Set for a scheduled message, which is sent under the id that it had in the schedule. */
  id?: string;
}

/**
 * A file to send. From the call of `sendFile` on, the engine owns it and releases it exactly once.
 */
export interface OutgoingFile {
  body: UploadBody;
  name: string;
  type: string;
  /** Bytes. */
  size: number;
  /** A local address for showing the file before it is uploaded. */
  preview?: string;
  release?(): void;
  /** Copies a source that may disappear, so that a retry can still read it. */
  keep?(): Promise<{ body: UploadBody; preview?: string } | undefined>;
  /** Files of one album are posted in the order they were given. */
  batch?: string;
  /**
   * Makes what is sent in place of this file, which itself must never go out: a photo may hold a
   * place that the user doesn't share. Until then the file only shows in its row. Runs during the
   * delivery, and again at a retry after it has failed.
   */
  prepare?(): Promise<PreparedFile>;
}

export type PreparedFile = Pick<OutgoingFile, 'body' | 'name' | 'type' | 'size' | 'preview'>;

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

/**
 * The functions stay the same objects for the engine's lifetime. A stopped engine sends no request:
 * operations that can fail reject with an abort error, and the others do nothing.
 */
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
  /** The bot must be the user's own. */
  addBot(chatId: string, botId: string): Promise<void>;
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

  /** Resolves when the attempts have ended. It never rejects: the row shows the outcome. */
  send(chatId: string, text: string, replyTo?: string, options?: SendOptions): Promise<void>;
  /** False when refused before sending; a notice was shown then. */
  sendFile(chatId: string, file: OutgoingFile, caption?: string, options?: FileOptions): boolean;
  cancelUpload(chatId: string, messageId: string): boolean;
  retry(chatId: string, message: MessageRow): void;
  /** `mine`: the user's reaction with this emoji is shown now. */
  react(chatId: string, messageId: string, emoji: string, seq?: number, mine?: boolean): void;
  /**
   * Shows the new body at once. On failure the engine restores the old one, shows a notice and
   * calls `onFailed`: never synchronously, and not if a newer edit has replaced this one.
   */
  edit(chatId: string, messageId: string, body: string, onFailed?: () => void): void;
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

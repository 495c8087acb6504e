/**
 * The engine's public interface: the input that the shell gives it, and the operations that screens
 * call. The engine only uses `Date.now` and `setTimeout` for time, so fake timers move all engines
 * of a test and the server together.
 */
import type { ChatId, MessageId, UserId } from '#/base/ids';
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
import type { ChatApi, ExitNotice, FoundUser, ScheduleSession, UploadBody } from '#/net/types';
import type { LocalStore } from '#/store/types';

export interface IncomingMessage {
  chatId: ChatId;
  message: KeptMessage;
  conversation: Conversation;
}

export interface WaitingMessage {
  id: MessageId;
  /** ISO 8601. */
  sendAt: string;
}

/** Everything may change from one `update` to the next; the engine reads the latest. */
export interface EngineInput {
  api: ChatApi;
  /** Missing until the account's store was opened. */
  local?: LocalStore;
  meId?: UserId;
  enabled: boolean;
  /** The chat that is open on screen. */
  activeId?: ChatId;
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
  onE2EEError?(error: E2EEError, chatId: ChatId): void;
  onNotice?(text: string): void;
  onRemovedFrom?(exit: { conversation: Conversation; notice: ExitNotice }): void;
  onGone?(chatId: ChatId, reason: string): void;
  onDeviceSchedule?(waiting: WaitingMessage[]): void;
}

// What screens call

/** What the sender of a message chooses besides its content. */
export interface SenderChoices {
  replyTo?: MessageId;
  forwarded?: true;
}

export interface SendOptions extends Omit<SenderChoices, 'replyTo'> {
  /** A new one unless it is given. */
  id?: MessageId;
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

export interface ChatPhoto {
  bytes: Uint8Array;
  type: string;
}

export type SyncedConversation = Conversation & { syncedSeq?: number };

type ScheduleRequest =
  'scheduled' | 'schedule' | 'reschedule' | 'cancelScheduled' | 'sendScheduled';

export interface ScheduleApi extends Pick<ChatApi, ScheduleRequest> {
  scheduleSession(): ScheduleSession;
}

/**
 * The functions stay the same objects for the engine's lifetime. A stopped engine sends no request:
 * operations that can fail reject with an abort error, and the others do nothing.
 */
export interface ChatOperations {
  resume(): void;
  pause(): void;

  enableE2EE(chatId: ChatId): Promise<void>;
  acceptKeys(keys: ChangedKey[]): Promise<void>;

  typing(chatId: ChatId): void;
  stopTyping(chatId: ChatId): void;

  setMuted(chatId: ChatId, muted: boolean): Promise<void>;
  setPinned(chatId: ChatId, pinned: boolean): Promise<void>;
  setArchived(chatId: ChatId, archived: boolean): Promise<void>;
  hideChat(chatId: ChatId): Promise<void>;
  rename(chatId: ChatId, title: string): Promise<void>;
  setAbout(chatId: ChatId, about: string): Promise<void>;
  setChatPhoto(chatId: ChatId, photo?: ChatPhoto): Promise<void>;
  setBlocked(chatId: ChatId, userId: UserId, blocked: boolean): Promise<void>;
  setRetention(chatId: ChatId, seconds: number | null): Promise<void>;
  setStorage(chatId: ChatId, storage: StorageChoice | null): Promise<void>;
  setProtect(chatId: ChatId, on: boolean): Promise<void>;
  setHistoryShare(chatId: ChatId, on: boolean): Promise<void>;
  /** Unpins when `messageId` is the pinned one. */
  pin(
    chatId: ChatId,
    messageId: MessageId,
    pinnedId?: MessageId,
    onError?: (error: unknown) => void,
  ): void;
  clearAll(chatId: ChatId): Promise<void>;

  createDirect(userId: UserId): Promise<ChatId>;
  createGroup(title: string, memberIds: UserId[], about?: string): Promise<ChatId>;
  createChannel(title: string, about?: string): Promise<ChatId>;
  createSpace(title: string, type: SpaceType): Promise<ChatId>;
  acceptInvite(token: string): Promise<ChatId>;
  addMembers(chatId: ChatId, userIds: UserId[]): Promise<void>;
  /** The bot must be the user's own. */
  addBot(chatId: ChatId, botId: UserId): Promise<void>;
  removeMember(chatId: ChatId, userId: UserId): Promise<void>;
  setRole(chatId: ChatId, userId: UserId, role: MemberRole): Promise<void>;
  leave(chatId: ChatId): Promise<void>;
  deleteGroup(chatId: ChatId): Promise<void>;

  renameSpace(chatId: ChatId, title: string): Promise<void>;
  deleteSpace(chatId: ChatId): Promise<void>;
  leaveSpace(chatId: ChatId): Promise<void>;
  addSpaceMembers(chatId: ChatId, userIds: UserId[], role?: SpaceRole): Promise<void>;
  setSpaceRole(chatId: ChatId, userId: UserId, role: SpaceRole): Promise<void>;
  removeSpaceMember(chatId: ChatId, userId: UserId): Promise<void>;
  linkSpace(chatId: ChatId, groupId: ChatId, memberRole: 'editor' | 'viewer'): Promise<void>;
  unlinkSpace(chatId: ChatId, groupId: ChatId): Promise<void>;
  followGroup(chatId: ChatId, userId: UserId): Promise<void>;

  /** Resolves when the attempts have ended. It never rejects: the row shows the outcome. */
  send(chatId: ChatId, text: string, replyTo?: MessageId, options?: SendOptions): Promise<void>;
  /** False when refused before sending; a notice was shown then. */
  sendFile(chatId: ChatId, file: OutgoingFile, caption?: string, choices?: SenderChoices): boolean;
  cancelUpload(chatId: ChatId, messageId: MessageId): boolean;
  retry(chatId: ChatId, message: MessageRow): void;
  /** `mine`: the user's reaction with this emoji is shown now. */
  react(chatId: ChatId, messageId: MessageId, emoji: string, seq?: number, mine?: boolean): void;
  /**
   * Shows the new body at once. On failure the engine restores the old one, shows a notice and
   * calls `onFailed`: never synchronously, and not if a newer edit has replaced this one.
   */
  edit(chatId: ChatId, messageId: MessageId, body: string, onFailed?: () => void): void;
  /** Deletes for everyone. */
  remove(
    chatId: ChatId,
    messageIds: MessageId[],
    onError?: (error: unknown) => void,
    seqOf?: (messageId: MessageId) => number | undefined,
  ): void;
  /** True while older history may follow. */
  loadOlder(chatId: ChatId, count?: number, signal?: AbortSignal): Promise<boolean>;
  markRead(chatId: ChatId): void;

  removeLocal(chatId: ChatId, messageId: MessageId): Promise<void>;
  clearLocal(chatId: ChatId): Promise<void>;
  forgetRemoved(chatId: ChatId): Promise<void>;
  /** Reads chats again from the device after a backup wrote into the store. */
  reloadLocal(chatIds: ChatId[]): Promise<void>;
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

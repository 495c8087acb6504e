/**
 * What the rest of the app sees of the server connection: the chat client with its views bound to
 * one account, the sign-in client, the calls client and push. Callers take the records from here too.
 */

import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { DeviceBundle, PublishedKeys, SealedCopy } from '#/crypto/types';
import type { ReportBody } from '#/model/marks/reports';
import type { Conversation, MemberRole, ServerMessage } from '#/model/records';
import type { LedgerWebhookApi, SpaceModulesApi } from './api/moduleTypes';
import type { SpacesApi } from './api/spaceTypes';
import type { MediaApi } from './media/mediaTypes';
import type {
  Announcement,
  Bot,
  ChangeBatch,
  ExitNotice,
  FoundUser,
  GoneChat,
  GroupHistoryCandidate,
  GroupHistoryShare,
  GroupHistoryShareRequest,
  HistoryTransfer,
  Integration,
  Invite,
  InvitePreview,
  OutgoingHook,
  PollState,
  PollSummary,
  PrivacyPolicy,
  ScheduledMessage,
  SearchHit,
  Subscriber,
} from './records';

export type * from './api/callTypes';
export type * from './api/moduleRecords';
export type * from './api/moduleTypes';
export type * from './api/spaceTypes';
export type * from './auth/accountTypes';
export type * from './media/mediaTypes';
export type * from './push/pushTypes';
export type * from './records';

// --- Events ----------------------------------------------------------------------------------

/** Events carry no content; they only say what to fetch again. */
export type StreamEvent =
  /**
   * The stream is connected. "ready_history" means that it also reports changes to the call log.
   */
  | 'ready'
  | 'ready_history'
  | 'sync'
  | 'call_history'
  | { type: 'conv'; conv: ChatId }
  | { type: 'typing'; conv: ChatId; user: UserId; on: boolean }
  /** `at`: when last seen, in milliseconds since the epoch. */
  | { type: 'presence'; user: UserId; on: boolean; at?: number };

// --- The chat client, by family --------------------------------------------------------------

export interface ConversationsApi {
  /** Returns the same array when the list is unchanged. */
  list(signal?: AbortSignal): Promise<Conversation[]>;
  /** As the last `list` said. */
  canCreateChannels(): boolean;
  /** Null when the chat is gone for this user. */
  conversation(chat: ChatId, signal?: AbortSignal): Promise<Conversation | null>;
  create(
    kind: 'direct' | 'group' | 'channel',
    memberIds: UserId[],
    title?: string,
  ): Promise<Conversation>;
  subscribers(chat: ChatId, offset?: number): Promise<{ subscribers: Subscriber[]; total: number }>;
  addMembers(chat: ChatId, userIds: UserId[]): Promise<void>;
  /** Without a user: leaves the chat. */
  removeMember(chat: ChatId, userId?: UserId): Promise<void>;
  setRole(chat: ChatId, userId: UserId, role: MemberRole): Promise<void>;
  rename(chat: ChatId, title: string, signal?: AbortSignal): Promise<void>;
  setAbout(chat: ChatId, about: string, signal?: AbortSignal): Promise<void>;
  /** The new picture's id. */
  setChatAvatar(chat: ChatId, bytes: Uint8Array, type: string): Promise<string>;
  removeChatAvatar(chat: ChatId): Promise<void>;
  pinChat(chat: ChatId, pinned: boolean): Promise<void>;
  archiveChat(chat: ChatId, archived: boolean): Promise<void>;
  hideChat(chat: ChatId): Promise<void>;
  mute(chat: ChatId, muted: boolean): Promise<void>;
  clearAll(chat: ChatId): Promise<void>;
  deleteGroup(chat: ChatId): Promise<void>;
  /** The system message that tells how this user came to leave the group. */
  exit(chat: ChatId, signal?: AbortSignal): Promise<ExitNotice>;
  /** Chats that this user lost. */
  gone(): Promise<GoneChat[]>;
  setE2EE(chat: ChatId): Promise<void>;
  protectConversation(chat: ChatId, on: boolean): Promise<void>;
  setSettings(
    chat: ChatId,
    retention: number | null,
    storage: 'device' | 'server' | null,
  ): Promise<void>;
  setHistoryShare(chat: ChatId, on: boolean): Promise<void>;
  typing(chat: ChatId, on: boolean): Promise<void>;
  read(chat: ChatId, seq: number, signal?: AbortSignal): Promise<void>;
  /** This device holds every message up to `seq`: the server may drop its copy. */
  ack(chat: ChatId, seq: number): Promise<void>;
  changes(chat: ChatId, signal?: AbortSignal): Promise<ChangeBatch>;
  ackChanges(chat: ChatId, upto: number): Promise<void>;
  /** The empty id unpins. */
  pin(chat: ChatId, messageId: MessageId): Promise<void>;
}

export interface MessagesApi {
  /** Ascending, without operations; `before` 0 asks for the newest page. */
  messages(
    chat: ChatId,
    before?: number,
    limit?: number,
    signal?: AbortSignal,
  ): Promise<ServerMessage[]>;
  send(
    chat: ChatId,
    id: MessageId,
    body: string,
    replyTo?: MessageId,
    mediaId?: string,
    forwarded?: boolean,
    mentions?: UserId[],
  ): Promise<ServerMessage>;
  sendSealed(
    chat: ChatId,
    id: MessageId,
    ciphers: SealedCopy[],
    replyTo?: MessageId,
    mediaId?: string,
    silent?: boolean,
    forwarded?: boolean,
    poll?: PollSummary,
    signal?: AbortSignal,
  ): Promise<ServerMessage>;
  edit(chat: ChatId, messageId: MessageId, body: string): Promise<void>;
  deleteMessage(chat: ChatId, messageId: MessageId, seq?: number): Promise<void>;
  react(
    chat: ChatId,
    messageId: MessageId,
    emoji: string,
    on: boolean,
    seq?: number,
    signal?: AbortSignal,
  ): Promise<void>;
  search(text: string, signal?: AbortSignal): Promise<SearchHit[]>;

  scheduled(chat: ChatId, signal?: AbortSignal): Promise<ScheduledMessage[]>;
  schedule(
    chat: ChatId,
    id: MessageId,
    body: string,
    sendAt: Date,
    replyTo?: MessageId,
    mentions?: UserId[],
  ): Promise<ScheduledMessage>;
  reschedule(id: MessageId, change: { body?: string; sendAt?: Date }): Promise<ScheduledMessage>;
  cancelScheduled(id: MessageId): Promise<void>;
  sendScheduled(id: MessageId): Promise<void>;

  polls(chat: ChatId, messageIds: MessageId[], signal?: AbortSignal): Promise<PollState[]>;
  votePoll(chat: ChatId, messageId: MessageId, choices: number[]): Promise<PollState>;
  closePoll(chat: ChatId, messageId: MessageId): Promise<PollState>;
}

export interface InvitesApi {
  /** Of a chat, or without one the user's own. */
  invites(chat?: ChatId, signal?: AbortSignal): Promise<Invite[]>;
  createInvite(
    chat: ChatId | undefined,
    options: { expiresInHours: number; maxUses: number },
  ): Promise<{ token: string; invite: Invite }>;
  revokeInvite(id: string): Promise<void>;
  previewInvite(token: string): Promise<InvitePreview>;
  acceptInvite(token: string): Promise<{ conversationId: ChatId }>;
}

export interface HistoryApi {
  historyTransfers(signal?: AbortSignal): Promise<HistoryTransfer[]>;
  historyAsk(signal?: AbortSignal, requestId?: string): Promise<HistoryTransfer>;
  historyTake(id: string, signal?: AbortSignal): Promise<void>;
  historyReady(id: string, parts: number, signal?: AbortSignal): Promise<void>;
  historyEnd(
    id: string,
    options?: { signOut?: boolean; done?: boolean },
    signal?: AbortSignal,
  ): Promise<void>;
  historyPutPart(id: string, part: number, bytes: Uint8Array, signal?: AbortSignal): Promise<void>;
  historyPart(id: string, part: number, signal?: AbortSignal): Promise<Uint8Array>;

  historyCandidates(chat: ChatId): Promise<GroupHistoryCandidate[]>;
  shareHistory(chat: ChatId, share: GroupHistoryShareRequest): Promise<void>;
  historyShares(): Promise<GroupHistoryShare[]>;
  historyShare(id: string): Promise<GroupHistoryShare>;
  dropHistoryShare(id: string): Promise<void>;
}

export interface KeysApi {
  publishKeys(keys: PublishedKeys): Promise<void>;
  deleteKeys(): Promise<void>;
  /** One-time prekeys that the server still has of this device. */
  keyCount(): Promise<number>;
  userKeys(userId: UserId, signal?: AbortSignal): Promise<DeviceBundle[]>;
}

export interface IntegrationsApi {
  integrations(chat: ChatId, signal?: AbortSignal): Promise<Integration[]>;
  /** `url` holds the secret and is shown once. */
  createIntegration(chat: ChatId, name: string): Promise<{ integration: Integration; url: string }>;
  revokeIntegration(id: string): Promise<void>;
  outgoingHooks(chat: ChatId, signal?: AbortSignal): Promise<OutgoingHook[]>;
  createOutgoingHook(
    chat: ChatId,
    name: string,
    url: string,
    relayBotId?: UserId,
  ): Promise<OutgoingHook>;
  deleteOutgoingHook(id: string): Promise<void>;
  bots(signal?: AbortSignal): Promise<Bot[]>;
  createBot(name: string): Promise<Bot & { token: string }>;
  botToken(bot: UserId): Promise<string>;
  addBotToChat(bot: UserId, chat: ChatId): Promise<void>;
  deleteBot(bot: UserId): Promise<void>;
}

export interface PeopleApi {
  matchContacts(phones: string[]): Promise<{ users: FoundUser[] }>;
  /** A username with its at sign, an e-mail address or a phone number. */
  lookup(query: string): Promise<FoundUser>;
  getPrivacy(): Promise<PrivacyPolicy>;
  /** The whole record, fields that this app does not know included. */
  setPrivacy(policy: PrivacyPolicy): Promise<void>;
  blocked(): Promise<{ id: UserId; name: string }[]>;
  block(userId: UserId): Promise<void>;
  unblock(userId: UserId): Promise<void>;
  report(report: ReportBody): Promise<void>;
  /** The account's data as JSON text. */
  exportData(): Promise<string>;
  announcements(): Promise<Announcement[]>;
}

// --- Views bound to the account that made them ------------------------------------------------

/**
 * A view's calls fail with an AbortError once the account has changed, so that long-running work
 * never acts for the next account. A view made for a user who isn't signed in fails from the start.
 */
export interface Bound {
  readonly signal: AbortSignal;
}

export interface SendSession
  extends Bound,
    Pick<MessagesApi, 'send' | 'sendSealed' | 'react'>,
    Pick<MediaApi, 'mediaRaw' | 'upload'>,
    Pick<PeopleApi, 'block' | 'unblock'>,
    Pick<SpacesApi, 'renameSpace'>,
    Pick<
      ConversationsApi,
      | 'read'
      | 'ack'
      | 'ackChanges'
      | 'setE2EE'
      | 'setSettings'
      | 'pinChat'
      | 'archiveChat'
      | 'mute'
      | 'rename'
      | 'setAbout'
    > {
  /** Fails with an AbortError once the account changed. */
  check(): void;
}

export interface HistorySession
  extends Bound,
    Pick<
      HistoryApi,
      | 'historyTransfers'
      | 'historyAsk'
      | 'historyTake'
      | 'historyReady'
      | 'historyEnd'
      | 'historyPutPart'
      | 'historyPart'
    > {}

export interface SpaceSession extends Bound, Pick<SpacesApi, 'spaceEntries' | 'sendEntry'> {}
export interface KeySession extends Bound, KeysApi {}
export interface PollSession extends Bound, Pick<MessagesApi, 'polls' | 'votePoll' | 'closePoll'> {}
export interface ScheduleSession extends Bound, Pick<MessagesApi, 'scheduled'> {}

export interface ChatApi
  extends ConversationsApi,
    MessagesApi,
    MediaApi,
    InvitesApi,
    SpacesApi,
    HistoryApi,
    KeysApi,
    IntegrationsApi,
    PeopleApi {
  /** Runs one connection; completes when the server ends it. The caller reconnects. */
  stream(onEvent: (event: StreamEvent) => void, signal?: AbortSignal): Promise<void>;
  /** Milliseconds since the epoch by the server's clock; null before its first answer. */
  serverNow(): number | null;
  /** Reports every successful answer, also those to the account's other clients. */
  onAnswer(listener: () => void): Off;
  /** Ends all work of the account and forgets everything bound to it. */
  reset(): void;

  sendSession(userId?: UserId): SendSession;
  historySession(userId?: UserId): HistorySession;
  spaceSession(userId?: UserId): SpaceSession;
  keySession(userId?: UserId): KeySession;
  pollSession(): PollSession;
  scheduleSession(): ScheduleSession;
  ledgerWebhook(space: ChatId, userId?: UserId): LedgerWebhookApi;
  spaceModules(space: ChatId, userId?: UserId): SpaceModulesApi;
}

/**
 * What the rest of the app sees of the server connection: the chat client with its views bound to
 * one account, the sign-in client, the calls client and push. Callers take the records from here too.
 */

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
  | { type: 'conv'; conv: string }
  | { type: 'typing'; conv: string; user: string; on: boolean }
  /** `at`: when last seen, in milliseconds since the epoch. */
  | { type: 'presence'; user: string; on: boolean; at?: number };

// --- The chat client, by family --------------------------------------------------------------

export interface ConversationsApi {
  /** Returns the same array when the list is unchanged. */
  list(signal?: AbortSignal): Promise<Conversation[]>;
  /** As the last `list` said. */
  canCreateChannels(): boolean;
  /** Null when the chat is gone for this user. */
  conversation(chat: string, signal?: AbortSignal): Promise<Conversation | null>;
  create(
    kind: 'direct' | 'group' | 'channel',
    memberIds: string[],
    title?: string,
  ): Promise<Conversation>;
  subscribers(chat: string, offset?: number): Promise<{ subscribers: Subscriber[]; total: number }>;
  addMembers(chat: string, userIds: string[]): Promise<void>;
  /** Without a user: leaves the chat. */
  removeMember(chat: string, userId?: string): Promise<void>;
  setRole(chat: string, userId: string, role: MemberRole): Promise<void>;
  rename(chat: string, title: string, signal?: AbortSignal): Promise<void>;
  setAbout(chat: string, about: string, signal?: AbortSignal): Promise<void>;
  /** The new picture's id. */
  setChatAvatar(chat: string, bytes: Uint8Array, type: string): Promise<string>;
  removeChatAvatar(chat: string): Promise<void>;
  pinChat(chat: string, pinned: boolean): Promise<void>;
  archiveChat(chat: string, archived: boolean): Promise<void>;
  hideChat(chat: string): Promise<void>;
  mute(chat: string, muted: boolean): Promise<void>;
  clearAll(chat: string): Promise<void>;
  deleteGroup(chat: string): Promise<void>;
  /** The system message that tells how this user came to leave the group. */
  exit(chat: string, signal?: AbortSignal): Promise<ExitNotice>;
  /** Chats that this user lost. */
  gone(): Promise<GoneChat[]>;
  setE2EE(chat: string): Promise<void>;
  protectConversation(chat: string, on: boolean): Promise<void>;
  setSettings(
    chat: string,
    retention: number | null,
    storage: 'device' | 'server' | null,
  ): Promise<void>;
  setHistoryShare(chat: string, on: boolean): Promise<void>;
  typing(chat: string, on: boolean): Promise<void>;
  read(chat: string, seq: number, signal?: AbortSignal): Promise<void>;
  /** This device holds every message up to `seq`: the server may drop its copy. */
  ack(chat: string, seq: number): Promise<void>;
  changes(chat: string, signal?: AbortSignal): Promise<ChangeBatch>;
  ackChanges(chat: string, upto: number): Promise<void>;
  /** The empty id unpins. */
  pin(chat: string, messageId: string): Promise<void>;
}

export interface MessagesApi {
  /** Ascending, without operations; `before` 0 asks for the newest page. */
  messages(
    chat: string,
    before?: number,
    limit?: number,
    signal?: AbortSignal,
  ): Promise<ServerMessage[]>;
  send(
    chat: string,
    id: string,
    body: string,
    replyTo?: string,
    mediaId?: string,
    forwarded?: boolean,
    mentions?: string[],
  ): Promise<ServerMessage>;
  sendSealed(
    chat: string,
    id: string,
    ciphers: SealedCopy[],
    replyTo?: string,
    mediaId?: string,
    silent?: boolean,
    forwarded?: boolean,
    poll?: PollSummary,
    signal?: AbortSignal,
  ): Promise<ServerMessage>;
  edit(chat: string, messageId: string, body: string): Promise<void>;
  deleteMessage(chat: string, messageId: string, seq?: number): Promise<void>;
  react(
    chat: string,
    messageId: string,
    emoji: string,
    on: boolean,
    seq?: number,
    signal?: AbortSignal,
  ): Promise<void>;
  search(text: string, signal?: AbortSignal): Promise<SearchHit[]>;

  scheduled(chat: string, signal?: AbortSignal): Promise<ScheduledMessage[]>;
  schedule(
    chat: string,
    id: string,
    body: string,
    sendAt: Date,
    replyTo?: string,
    mentions?: string[],
  ): Promise<ScheduledMessage>;
  reschedule(id: string, change: { body?: string; sendAt?: Date }): Promise<ScheduledMessage>;
  cancelScheduled(id: string): Promise<void>;
  sendScheduled(id: string): Promise<void>;

  polls(chat: string, messageIds: string[], signal?: AbortSignal): Promise<PollState[]>;
  votePoll(chat: string, messageId: string, choices: number[]): Promise<PollState>;
  closePoll(chat: string, messageId: string): Promise<PollState>;
}

export interface InvitesApi {
  /** Of a chat, or without one the user's own. */
  invites(chat?: string, signal?: AbortSignal): Promise<Invite[]>;
  createInvite(
    chat: string | undefined,
    options: { expiresInHours: number; maxUses: number },
  ): Promise<{ token: string; invite: Invite }>;
  revokeInvite(id: string): Promise<void>;
  previewInvite(token: string): Promise<InvitePreview>;
  acceptInvite(token: string): Promise<{ conversationId: string }>;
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

  historyCandidates(chat: string): Promise<GroupHistoryCandidate[]>;
  shareHistory(chat: string, share: GroupHistoryShareRequest): Promise<void>;
  historyShares(): Promise<GroupHistoryShare[]>;
  historyShare(id: string): Promise<GroupHistoryShare>;
  dropHistoryShare(id: string): Promise<void>;
}

export interface KeysApi {
  publishKeys(keys: PublishedKeys): Promise<void>;
  deleteKeys(): Promise<void>;
  /** One-time prekeys that the server still has of this device. */
  keyCount(): Promise<number>;
  userKeys(userId: string, signal?: AbortSignal): Promise<DeviceBundle[]>;
}

export interface IntegrationsApi {
  integrations(chat: string, signal?: AbortSignal): Promise<Integration[]>;
  /** `url` holds the secret and is shown once. */
  createIntegration(chat: string, name: string): Promise<{ integration: Integration; url: string }>;
  revokeIntegration(id: string): Promise<void>;
  outgoingHooks(chat: string, signal?: AbortSignal): Promise<OutgoingHook[]>;
  createOutgoingHook(
    chat: string,
    name: string,
    url: string,
    relayBotId?: string,
  ): Promise<OutgoingHook>;
  deleteOutgoingHook(id: string): Promise<void>;
  bots(signal?: AbortSignal): Promise<Bot[]>;
  createBot(name: string): Promise<Bot & { token: string }>;
  botToken(bot: string): Promise<string>;
  addBotToChat(bot: string, chat: string): Promise<void>;
  deleteBot(bot: string): Promise<void>;
}

export interface PeopleApi {
  matchContacts(phones: string[]): Promise<{ users: FoundUser[] }>;
  /** A username with its at sign, an e-mail address or a phone number. */
  lookup(query: string): Promise<FoundUser>;
  getPrivacy(): Promise<PrivacyPolicy>;
  /** The whole record, fields that this app does not know included. */
  setPrivacy(policy: PrivacyPolicy): Promise<void>;
  blocked(): Promise<{ id: string; name: string }[]>;
  block(userId: string): Promise<void>;
  unblock(userId: string): Promise<void>;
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

  sendSession(userId?: string): SendSession;
  historySession(userId?: string): HistorySession;
  spaceSession(userId?: string): SpaceSession;
  keySession(userId?: string): KeySession;
  pollSession(): PollSession;
  scheduleSession(): ScheduleSession;
  ledgerWebhook(space: string, userId?: string): LedgerWebhookApi;
  spaceModules(space: string, userId?: string): SpaceModulesApi;
}

/** The calls client as the app sees it. */
import type { ChatId, UserId } from '#/base/ids';
import type {
  ActiveCall,
  CallLogEntry,
  CallMode,
  CallRecord,
  CallRoomAccess,
  IceSettings,
  PingReport,
  SignalBatch,
} from '#/net/records';
import type { Bound } from '#/net/types';

/** `user` is the local user's id and is not sent; the server identifies the caller by the token. */
export interface CallsApi {
  start(
    user: UserId,
    calleeIds: UserId[],
    mode: CallMode,
    options?: { p2p?: boolean; conversationId?: ChatId },
  ): Promise<CallRecord>;
  active(user: UserId, signal?: AbortSignal): Promise<ActiveCall>;
  get(user: UserId, call: string, signal?: AbortSignal): Promise<CallRecord>;
  accept(user: UserId, call: string, options?: { p2p?: boolean }): Promise<CallRecord>;
  decline(user: UserId, call: string): Promise<CallRecord>;
  invite(user: UserId, call: string, userId: UserId): Promise<CallRecord>;
  end(user: UserId, call: string, all?: boolean, connectFailed?: boolean): Promise<CallRecord>;
  ice(user: UserId, call: string, signal?: AbortSignal): Promise<IceSettings>;
  signal(user: UserId, call: string, kind: string, data?: unknown): Promise<void>;
  signals(user: UserId, call: string, after: number, signal?: AbortSignal): Promise<SignalBatch>;
  ping(user: UserId, call: string, report?: PingReport): Promise<void>;
  fallback(user: UserId, call: string): Promise<CallRecord>;
  token(
    user: UserId,
    call: string,
    signal?: AbortSignal,
    options?: { resume?: boolean },
  ): Promise<CallRoomAccess>;
  /** Returns the same array when the log is unchanged. */
  history(user: UserId, signal?: AbortSignal): Promise<CallLogEntry[]>;
  forget(user: UserId, call: string): Promise<void>;
  clearHistory(user: UserId): Promise<void>;

  historySession(userId: UserId): CallHistorySession;
  tokenSession(user: UserId, call: string): CallTokenSession;
  /** `lifetime` aborts when the peer-to-peer connection that uses this session ends. */
  p2pSession(lifetime: AbortSignal): P2PCallSession;
  reset(): void;
  signedIn(): boolean;
}

export interface CallHistorySession extends Bound {
  history(signal?: AbortSignal): Promise<CallLogEntry[]>;
}

export interface CallTokenSession extends Bound {
  token(signal?: AbortSignal, options?: { resume?: boolean }): Promise<CallRoomAccess>;
}

export interface P2PCallSession {
  /** Fires when the account changes: the connection then ends itself. */
  readonly accountSignal: AbortSignal;
  ice(user: UserId, call: string): Promise<IceSettings>;
  get(user: UserId, call: string): Promise<CallRecord>;
  signal(user: UserId, call: string, kind: string, data?: unknown): Promise<void>;
  signals(user: UserId, call: string, after: number): Promise<SignalBatch>;
  ping(user: UserId, call: string, report?: PingReport): Promise<void>;
  fallback(user: UserId, call: string): Promise<CallRecord>;
}

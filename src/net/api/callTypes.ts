/** The calls client as the app sees it. */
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
    user: string,
    calleeIds: string[],
    mode: CallMode,
    options?: { p2p?: boolean; conversationId?: string },
  ): Promise<CallRecord>;
  active(user: string, signal?: AbortSignal): Promise<ActiveCall>;
  get(user: string, call: string, signal?: AbortSignal): Promise<CallRecord>;
  accept(user: string, call: string, options?: { p2p?: boolean }): Promise<CallRecord>;
  decline(user: string, call: string): Promise<CallRecord>;
  invite(user: string, call: string, userId: string): Promise<CallRecord>;
  end(user: string, call: string, all?: boolean, connectFailed?: boolean): Promise<CallRecord>;
  ice(user: string, call: string, signal?: AbortSignal): Promise<IceSettings>;
  signal(user: string, call: string, kind: string, data?: unknown): Promise<void>;
  signals(user: string, call: string, after: number, signal?: AbortSignal): Promise<SignalBatch>;
  ping(user: string, call: string, report?: PingReport): Promise<void>;
  fallback(user: string, call: string): Promise<CallRecord>;
  token(
    user: string,
    call: string,
    signal?: AbortSignal,
    options?: { resume?: boolean },
  ): Promise<CallRoomAccess>;
  /** Returns the same array when the log is unchanged. */
  history(user: string, signal?: AbortSignal): Promise<CallLogEntry[]>;
  forget(user: string, call: string): Promise<void>;
  clearHistory(user: string): Promise<void>;

  historySession(userId: string): CallHistorySession;
  tokenSession(user: string, call: string): CallTokenSession;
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
  ice(user: string, call: string): Promise<IceSettings>;
  get(user: string, call: string): Promise<CallRecord>;
  signal(user: string, call: string, kind: string, data?: unknown): Promise<void>;
  signals(user: string, call: string, after: number): Promise<SignalBatch>;
  ping(user: string, call: string, report?: PingReport): Promise<void>;
  fallback(user: string, call: string): Promise<CallRecord>;
}

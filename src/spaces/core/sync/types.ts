/** What a space's controller takes and what it publishes. */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { Meta } from '#/engine/device/storedList';
import type { Outbox } from '#/engine/queues.types';
import type { SpaceType } from '#/model/records';
import type { ChatApi, SpaceSession } from '#/net/types';
import type { SpaceOp } from '#/spaces/core/ops/opFormat';
import type { SpaceState } from '#/spaces/core/types';

/** The `error` of an operation that the server accepted after what it needs had changed. */
export const OUTDATED = 'outdated';

/** An operation of the user that has no effect yet, or will never have one. */
export interface PendingOp {
  /** The message id, by which the server recognises a repeat. */
  id: MessageId;
  body: string;
  /** A failed operation is sent again; a rejected one stays until it is dismissed. */
  status: 'sending' | 'failed' | 'rejected';
  /** `OUTDATED`, or the server's code for a rejection, which is not kept over a restart. */
  error?: string;
}

export interface SpaceView<S extends SpaceState = SpaceState> {
  type: SpaceType;
  /** The confirmed state with the user's newer operations on top, except the rejected ones. */
  state: S;
  /**
   * What is settled: every operation in it, and all that come before it in the log, have been read.
   * An operation that the server has just accepted may still be missing.
   */
  confirmed: S;
  pending: readonly PendingOp[];
  /** The log was loaded, from the cache or from the server. */
  ready: boolean;
  /** Set while a long log is read for the first time. */
  percentRead?: number;
  offline: boolean;
}

export interface SpaceOptions<T extends SpaceType = SpaceType> {
  chatId: ChatId;
  type: T;
  meId: UserId;
  transport: Pick<ChatApi, 'spaceSession'> | SpaceSession;
  /** Without it nothing unsent outlives the controller. */
  outbox?: Outbox;
  cache?: Meta;
  /** Retries on a timer, and sends after every read. */
  autoRetry?: boolean;
  /** Whether it may write a snapshot now. The answer can change with the user's role. */
  compact?(): boolean;
  /** The number of the log's last operation, as far as it is known. */
  lastSeq?(): number | undefined;
  signal?: AbortSignal;
}

export interface SpaceController<S extends SpaceState = SpaceState> {
  /** Aborted once the controller has stopped. */
  readonly signal: AbortSignal;
  /** The same object until the next change. */
  getSnapshot(): SpaceView<S>;
  subscribe(listener: () => void): Off;
  /** Reads the cache and the outbox, once after each start. */
  restore(): Promise<void>;
  /** Reads the log to its end. Rejects only with a 401 or 404 of the server. */
  refresh(): Promise<void>;
  /** A refresh that the user asked for, which doesn't wait for the back-off to end. */
  refreshNow(): Promise<void>;
  /**
   * An accepted operation has left `pending` and is returned with status "sending", unless it is
   * known already that it came too late. Without an `id`, the operation may take the place of the
   * last one that waits, and its id.
   */
  send(op: SpaceOp, id?: MessageId): Promise<PendingOp>;
  flush(): Promise<void>;
  /** Forgets a rejected operation. */
  dismiss(id: MessageId): void;
  /** Starts anew and keeps what was read; returns the function that stops this run. */
  start(): Off;
  dispose(): void;
}

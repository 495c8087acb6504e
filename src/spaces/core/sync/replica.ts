/**
 * One space on this device: what the controller's steps (restoring, reading, sending, settling,
 * compacting) share. Each step checks after every wait that its run is still going before it
 * changes anything.
 */
import type { LinkedSignal } from '#/net/http/linkedSignal';
import type { SpaceSession } from '#/net/types';
import type { RetryPacing } from './retryPacing';
import type { SpaceLog } from './spaceLog';
import type { PendingOp, SpaceOptions } from './types';

export interface Replica {
  options: SpaceOptions;
  session: SpaceSession;
  log: SpaceLog;
  pacing: RetryPacing;
  /** What the outbox holds. An accepted operation leaves once its effect is known. */
  pending: readonly PendingOp[];
  /** Operations that left `pending` or became rejected, of which the outbox doesn't know yet. */
  settled: readonly PendingOp[];
  /** The log's revision that the cache holds. Undefined makes the next save write it. */
  cachedRevision?: number;
  ready: boolean;
  percentRead?: number;
  offline: boolean;
  /** False once a snapshot was refused or too large. */
  canCompact: boolean;
  /** Publishes a new view. */
  notify(): void;
}

/** The time from one start of the controller to its stop, with the work that is under way. */
export interface Run {
  link: LinkedSignal;
  isRestored: boolean;
  restoring?: Promise<void>;
  refreshing?: Promise<void>;
  flushing?: Promise<void>;
  saving?: Promise<void>;
  /** A refresh was requested while one was under way. */
  readAgain: boolean;
  /** Ends the wait for the sending, so that the log is read again at once. */
  onReadAgain?: () => void;
}

export const isStopped = (run: Run) => run.link.signal.aborted;

/** The operations that the server still has to get, oldest first. */
export const unsentOf = ({ pending, log }: Pick<Replica, 'pending' | 'log'>) =>
  pending.filter(({ id, status }) => status !== 'rejected' && !log.has(id));

export function failUnsent(replica: Replica): void {
  const unsent = new Set(unsentOf(replica));
  replica.pending = replica.pending.map((op) =>
    unsent.has(op) && op.status !== 'failed' ? { ...op, status: 'failed' } : op,
  );
}

/**
 * A failed write to the cache or the outbox doesn't stop the space from working: the log can be
 * read again, unsent operations are still in memory, and the server recognises a repeat.
 */
export async function bestEffort(write: Promise<unknown> | undefined): Promise<void> {
  try {
    await write;
  } catch {
    // Ignored for the reasons above.
  }
}

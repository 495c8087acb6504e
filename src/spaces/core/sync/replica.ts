/**
 * One space on this device: what the controller's steps (restoring, reading, sending, compacting)
 * share. Each step checks after every wait that its run is still going before it changes anything.
 */
import type { LinkedSignal } from '#/net/http/linkedSignal';
import type { SpaceSession } from '#/net/types';
import type { RetryPacing } from './retryPacing';
import type { SpaceLog } from './spaceLog';
import { spaceCacheKey } from './spaceStorage';
import type { PendingOp, SpaceOptions } from './types';

export interface Replica {
  options: SpaceOptions;
  session: SpaceSession;
  log: SpaceLog;
  pacing: RetryPacing;
  pending: readonly PendingOp[];
  ready: boolean;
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
  /** A refresh was requested while one was under way. */
  readAgain: boolean;
}

export const isStopped = (run: Run) => run.link.signal.aborted;

export const isUnsent = ({ status }: PendingOp) => status !== 'rejected';

export function failUnsent(replica: Replica): void {
  replica.pending = replica.pending.map((op) =>
    op.status === 'sending' ? { ...op, status: 'failed' } : op,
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

export const writeCache = ({ options, log }: Replica) =>
  bestEffort(options.cache?.setMeta(spaceCacheKey(options.chatId), log.cacheText()));

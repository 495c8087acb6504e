/** Reads a space's log from the server to its end, then sends what waits and compacts. */
import { ApiError } from '#/base/errors';
import { maybeSnapshot } from './compacting';
import { bestEffort, isStopped, isUnsent, type Replica, type Run, writeCache } from './replica';
import { afterRestore } from './restoring';
import { flush } from './sending';

const PAGE_SIZE = 100;

/** Returns false when a stop or a hold ended the reading early. */
async function readPages(replica: Replica, run: Run): Promise<boolean> {
  const { session, options, log, pacing } = replica;
  while (!isStopped(run)) {
    if (pacing.mustWait()) {
      // Without a timer nothing reads the rest later, so the caller must know that it may be stale.
      replica.offline ||= !options.autoRetry;
      break;
    }
    const page = await session.spaceEntries(options.chatId, log.cursor, PAGE_SIZE, run.link.signal);
    if (isStopped(run)) break;
    log.take(page);
    const top = Math.max(log.cursor, ...page.map(({ seq }) => seq));
    const isFull = page.length >= PAGE_SIZE;
    if (isFull && top <= log.cursor) throw new Error('space page did not advance');
    log.cursor = top;
    if (!isFull) return true;
  }
  return false;
}

/** The server has these operations, although their sends were never answered. */
async function dropDelivered(replica: Replica): Promise<void> {
  const { log, options } = replica;
  const delivered = replica.pending.map(({ id }) => id).filter(log.has);
  if (delivered.length === 0) return;
  replica.pending = replica.pending.filter(({ id }) => !log.has(id));
  await bestEffort(options.outbox?.forget(delivered));
}

/** Returns whether the log was read to its end and the run is still going. */
async function syncOnce(replica: Replica, run: Run): Promise<boolean> {
  run.readAgain = false;
  if (!(await readPages(replica, run))) return false;
  replica.offline = false;
  replica.ready = true;
  await dropDelivered(replica);
  if (isStopped(run)) return false;
  await writeCache(replica);
  if (replica.options.autoRetry && !run.readAgain) await flush(replica, run);
  return !isStopped(run);
}

async function sync(replica: Replica, run: Run): Promise<void> {
  try {
    // A request that comes during the flush counts too: it may announce another member's change.
    do {
      if (!(await syncOnce(replica, run))) return;
    } while (run.readAgain);
    if (!replica.pending.some(isUnsent)) replica.pacing.succeeded();
    void maybeSnapshot(replica, run);
  } catch (error) {
    if (isStopped(run)) return;
    replica.offline = true;
    replica.pacing.failed(error);
    if (error instanceof ApiError && (error.status === 401 || error.status === 404)) throw error;
  } finally {
    run.refreshing = undefined;
    if (!isStopped(run)) replica.notify();
  }
}

export async function refresh(replica: Replica, run: Run): Promise<void> {
  if (isStopped(run)) return;
  // The cache is shown even while the server must not be asked.
  if (!run.isRestored) return afterRestore(replica, run, () => refresh(replica, run));
  if (run.refreshing) run.readAgain = true;
  run.refreshing ??= Promise.resolve().then(() => sync(replica, run));
  return run.refreshing;
}

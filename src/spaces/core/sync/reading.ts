/** Reads a space's log from the server to its end, then sends what waits and compacts. */
import { ApiError } from '#/base/errors';
import { maybeSnapshot } from './compacting';
import { isStopped, type Replica, type Run, unsentOf } from './replica';
import { afterRestore } from './restoring';
import { sendUnsent } from './sending';
import { publish, save } from './settling';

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
    const before = log.confirmed.seq;
    const page = await session.spaceEntries(options.chatId, before, PAGE_SIZE, run.link.signal);
    if (isStopped(run)) break;
    log.takeRead(page);
    if (page.length < PAGE_SIZE) return true;
    if (log.confirmed.seq <= before) throw new Error('space page did not advance');
  }
  return false;
}

/** Returns whether the log was read to its end and the run is still going. */
async function syncOnce(replica: Replica, run: Run): Promise<boolean> {
  run.readAgain = false;
  if (!(await readPages(replica, run))) return false;
  replica.offline = false;
  replica.ready = true;
  publish(replica);
  if (replica.options.autoRetry && !run.readAgain) await sendUnsent(replica, run);
  return !isStopped(run);
}

async function sync(replica: Replica, run: Run): Promise<void> {
  try {
    // A request that comes during the flush counts too: it may announce another member's change.
    do {
      if (!(await syncOnce(replica, run))) return;
    } while (run.readAgain);
    if (unsentOf(replica).length === 0) replica.pacing.succeeded();
    void maybeSnapshot(replica, run);
  } catch (error) {
    if (isStopped(run)) return;
    replica.offline = true;
    replica.pacing.failed(error);
    if (error instanceof ApiError && (error.status === 401 || error.status === 404)) throw error;
  } finally {
    run.refreshing = undefined;
    if (!isStopped(run)) publish(replica);
  }
}

export async function refresh(replica: Replica, run: Run): Promise<void> {
  if (isStopped(run)) return;
  // The cache is shown even while the server must not be asked.
  if (!run.isRestored) return afterRestore(replica, run, () => refresh(replica, run));
  if (run.refreshing) run.readAgain = true;
  run.refreshing ??= Promise.resolve().then(() => sync(replica, run));
  await run.refreshing;
  await save(replica, run);
}

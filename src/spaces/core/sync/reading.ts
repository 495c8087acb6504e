/** Reads a space's log from the server to its end, then sends what waits and compacts. */
import { ApiError } from '#/base/errors';
import type { ServerMessage } from '#/model/records';
import { maybeSnapshot } from './compacting';
import { createLogPages, PAGE_SIZE } from './logPages';
import { isStopped, type Replica, type Run, unsentOf } from './replica';
import { afterRestore } from './restoring';
import { flush } from './sending';
import { publish, save } from './settling';

/** Only the first reading shows its progress: until then the screen has nothing else to show. */
function showProgress(replica: Replica, readUpto: number): void {
  const lastSeq = replica.options.lastSeq?.();
  if (replica.ready || !lastSeq) return;
  const percent = Math.min(100, Math.floor((100 * readUpto) / lastSeq));
  if (percent === replica.percentRead) return;
  replica.percentRead = percent;
  replica.notify();
}

/** Returns false when a stop or a hold ended the reading early. */
async function readPages(replica: Replica, run: Run): Promise<boolean> {
  const { session, options, log, pacing } = replica;
  const pages = createLogPages({
    after: log.confirmed.seq,
    lastSeq: options.lastSeq?.() ?? 0,
    request: (after) => session.spaceEntries(options.chatId, after, PAGE_SIZE, run.link.signal),
    mayAsk: () => !isStopped(run) && !pacing.mustWait(),
  });
  let batch: ServerMessage[] = [];
  const replay = () => log.takeRead(batch.splice(0));
  try {
    for (let page = await pages.next(); page; page = await pages.next()) {
      if (isStopped(run)) return false;
      batch = batch.concat(page.messages);
      if (page.isLast) return true;
      // A replay copies every table, so the batches grow with the log.
      if (batch.length >= log.entries().length) {
        replay();
        // A first reading that is cut off goes on from here.
        if (!replica.ready) void save(replica, run);
      }
      showProgress(replica, page.messages.at(-1)!.seq);
    }
  } finally {
    replay();
  }
  // Without a timer nothing reads the rest later, so the caller must know that it may be stale.
  replica.offline ||= !options.autoRetry;
  return false;
}

/**
 * Waits until all is sent or a refresh is requested, which may announce another member's change.
 * The sending then goes on while the log is read.
 */
async function sendUntilRefresh(replica: Replica, run: Run): Promise<void> {
  const requested = new Promise<void>((resolve) => {
    run.onReadAgain = resolve;
  });
  await Promise.race([flush(replica, run), requested]);
}

/** Returns whether the log was read to its end and the run is still going. */
async function syncOnce(replica: Replica, run: Run): Promise<boolean> {
  run.readAgain = false;
  if (!(await readPages(replica, run))) return false;
  replica.offline = false;
  if (!replica.ready) {
    replica.ready = true;
    // What the cache holds of a first reading counts as a part. Sending can take long, and without
    // this record an app that ends meanwhile would hide the user's entries until it is online.
    replica.cachedRevision = undefined;
    void save(replica, run);
  }
  publish(replica);
  if (replica.options.autoRetry && !run.readAgain) await sendUntilRefresh(replica, run);
  return !isStopped(run);
}

async function sync(replica: Replica, run: Run): Promise<void> {
  try {
    do {
      if (!(await syncOnce(replica, run))) return;
    } while (run.readAgain);
    if (unsentOf(replica).length === 0) {
      // A post whose answer was lost has failed, but its entry was read.
      replica.offline = false;
      replica.pacing.succeeded();
      replica.pacing.cancelRetry();
    }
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
  if (run.refreshing) {
    run.readAgain = true;
    run.onReadAgain?.();
  }
  run.refreshing ??= Promise.resolve().then(() => sync(replica, run));
  await run.refreshing;
  await save(replica, run);
}

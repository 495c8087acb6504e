/** Loads what the device kept of a space: the cached log, then the unsent operations. */
import { failUnsent, isStopped, type Replica, type Run } from './replica';
import { publish } from './settling';
import { spaceCacheKey } from './spaceStorage';
import type { PendingOp } from './types';

async function restoreLog(replica: Replica, run: Run): Promise<void> {
  const { options, log } = replica;
  try {
    const text = await options.cache?.getMeta(spaceCacheKey(options.chatId));
    if (!text || isStopped(run)) return;
    const isFirstRead = log.revision === 0;
    const isWhole = log.readCache(text);
    if (isFirstRead) replica.cachedRevision = log.revision;
    // The beginning of a log must not pass for the whole.
    replica.ready ||= isWhole;
  } catch {
    // Without a usable cache the log is read from the server again.
  }
}

async function restorePending(replica: Replica, run: Run): Promise<void> {
  const { outbox, chatId } = replica.options;
  await outbox?.list();
  if (!outbox || isStopped(run)) return;
  const known = new Set(replica.pending.map(({ id }) => id));
  const items = outbox.entries().filter((item) => item.chatId === chatId && !known.has(item.id));
  // Read and marked in the same turn, so that no other controller replaces what this one will send.
  for (const { id } of items) outbox.mark(id, { state: 'sending' });
  const restored = items.map(
    ({ id, text, rejected }): PendingOp => ({
      id,
      body: text,
      status: rejected ? 'rejected' : 'failed',
    }),
  );
  // They are older than anything sent while this ran, and must not overwrite it.
  replica.pending = [...restored, ...replica.pending];
}

async function load(replica: Replica, run: Run): Promise<void> {
  try {
    await restoreLog(replica, run);
    await restorePending(replica, run);
    run.isRestored = true;
  } catch (error) {
    if (isStopped(run)) return;
    replica.offline = true;
    failUnsent(replica);
    replica.pacing.failed(error, true);
    throw error;
  } finally {
    run.restoring = undefined;
    if (!isStopped(run)) publish(replica);
  }
}

/** Rejects when the outbox can't be read; the next call tries again. */
export async function restore(replica: Replica, run: Run): Promise<void> {
  if (isStopped(run) || run.isRestored) return;
  run.restoring ??= load(replica, run);
  return run.restoring;
}

/** Restores first and then does the work. A failure shows in the view as `offline`. */
export async function afterRestore(replica: Replica, run: Run, work: () => Promise<void>) {
  try {
    await restore(replica, run);
    await work();
  } catch {
    // The failing step has set `offline` and planned the retry, if one is of any use.
  }
}

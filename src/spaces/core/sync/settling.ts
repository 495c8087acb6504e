/**
 * What follows when the log or the pending operations have changed: screens get it at once, then
 * the cache, and only then does the outbox forget what is settled. So nothing is lost when the app
 * ends in between, and a large log is written once for many operations.
 */
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { isInputLost } from './lostInput';
import { bestEffort, isStopped, type Replica, type Run } from './replica';
import { spaceCacheKey } from './spaceStorage';
import { OUTDATED, type PendingOp } from './types';

/** Now that the operation's effect is known: what stays pending of it, if anything. */
function judge({ log, options }: Replica, op: PendingOp, isApplied: boolean) {
  return isInputLost(log.confirmed, decodeOp(op.body), options.meId, isApplied)
    ? { ...op, status: 'rejected' as const, error: OUTDATED }
    : undefined;
}

/** Every change of the log or of `pending` ends here. */
export function publish(replica: Replica): void {
  for (const op of replica.pending) {
    const isApplied = replica.log.isApplied(op.id);
    if (isApplied === undefined || op.error === OUTDATED) continue;
    const kept = judge(replica, op, isApplied);
    replica.pending = replica.pending.flatMap((other) => (other === op ? (kept ?? []) : other));
    replica.settled = [...replica.settled, kept ?? op];
  }
  replica.notify();
}

async function writeCache(replica: Replica): Promise<void> {
  const { log, cachedRevision, options, ready } = replica;
  if (log.revision === cachedRevision) return;
  replica.cachedRevision = log.revision;
  await bestEffort(options.cache?.setMeta(spaceCacheKey(options.chatId), log.cacheText(ready)));
}

async function updateOutbox({ outbox }: Replica['options'], settled: readonly PendingOp[]) {
  const isLost = ({ error }: PendingOp) => error === OUTDATED;
  const done = settled.filter((op) => !isLost(op)).map(({ id }) => id);
  if (done.length > 0) await bestEffort(outbox?.forget(done));
  for (const { id } of settled.filter(isLost)) await bestEffort(outbox?.reject(id));
}

async function saveAll(replica: Replica, run: Run): Promise<void> {
  const isBehind = () =>
    replica.cachedRevision !== replica.log.revision || replica.settled.length > 0;
  try {
    // Several rounds, because more may settle while a large log is being written.
    while (!isStopped(run) && isBehind()) {
      const { settled } = replica;
      replica.settled = [];
      await writeCache(replica);
      if (isStopped(run)) return;
      await updateOutbox(replica.options, settled);
    }
  } finally {
    // Cleared in the same turn as the last look, so that no caller waits for a finished loop.
    run.saving = undefined;
  }
}

/** The beginning of a log is kept from this length on. A shorter one is read again in a moment. */
const LONG_BEGINNING = 1000;

/** Resolves once the device has kept everything that was published. */
export async function save(replica: Replica, run: Run): Promise<void> {
  const isWorthKeeping = replica.ready || replica.log.entries().length >= LONG_BEGINNING;
  if (isStopped(run) || !isWorthKeeping) return;
  run.saving ??= Promise.resolve().then(() => saveAll(replica, run));
  await run.saving;
}

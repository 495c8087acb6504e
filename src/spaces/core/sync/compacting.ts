/** Writes a snapshot into a long log, so that later replays can start from it. */
import { isRecord } from '#/base/json';
import { snapshotOp } from '#/spaces/core/ops/builders';
import { isSnapshotOp, isTooLarge } from '#/spaces/core/ops/opFormat';
import { replaySpace } from '#/spaces/core/replay/applySpace';
import { snapshotOf } from '#/spaces/core/replay/snapshots';
import type { SpaceState } from '#/spaces/core/types';
import { compareText } from '#/spaces/core/values/order';
import { isStopped, type Replica, type Run } from './replica';
import { dismiss, send } from './sending';

/** Sequence numbers, and time, since the last snapshot. */
export const COMPACT_EVERY = 500;
export const COMPACT_QUIET_MS = 300_000;

/** A state's content as JSON with sorted keys: equal states give equal texts. */
export const canonicalText = (state: SpaceState) =>
  JSON.stringify(snapshotOf(state), (_key, value: unknown) =>
    isRecord(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => compareText(a, b)))
      : value,
  );

function isDue(replica: Replica, run: Run): boolean {
  const { options, log, canCompact, ready, offline, pending } = replica;
  const mayCompact = canCompact && options.compact?.();
  const isIdle = ready && !offline && pending.length === 0 && !run.flushing && !isStopped(run);
  if (!mayCompact || !isIdle) return false;
  const { seq = 0, at = 0 } = log.entries().findLast(({ op }) => isSnapshotOp(op)) ?? {};
  return log.confirmed.seq - seq >= COMPACT_EVERY && Date.now() - at >= COMPACT_QUIET_MS;
}

/** Returns whether compacting is worth trying again later. */
async function writeSnapshot(replica: Replica, run: Run): Promise<boolean> {
  const { confirmed } = replica.log;
  const op = snapshotOp(snapshotOf(confirmed), confirmed.seq);
  if (isTooLarge(op)) return false;
  // Other clients will start from this snapshot, so it must equal a replay from the beginning.
  const replayed = replaySpace(confirmed.type, replica.log.entries());
  if (replayed.seq !== confirmed.seq || canonicalText(replayed) !== canonicalText(confirmed))
    return true;
  const { id, status } = await send(replica, run, op);
  if (status === 'rejected') dismiss(replica, run, id);
  return status !== 'rejected';
}

/** Never rejects. */
export async function maybeSnapshot(replica: Replica, run: Run): Promise<void> {
  try {
    if (isDue(replica, run) && !(await writeSnapshot(replica, run))) replica.canCompact = false;
  } catch {
    // Snapshots only save time; the space works without them.
    replica.canCompact = false;
  }
}

/**
 * Sends the user's operations one at a time, in order. An operation is in the outbox from the
 * start and leaves it only when its effect is known or the user dismisses its rejection.
 */
import { isFinalRefusal } from '#/base/errors';
import type { MessageId } from '#/base/ids';
import { encodeOp, type SpaceOp } from '#/spaces/core/ops/opFormat';
import { idFor } from './replacing';
import { bestEffort, failUnsent, isStopped, type Replica, type Run, unsentOf } from './replica';
import { afterRestore } from './restoring';
import { publish, save } from './settling';
import type { PendingOp } from './types';

function mark(replica: Replica, id: MessageId, change: Partial<PendingOp>): void {
  replica.pending = replica.pending.map((op) => (op.id === id ? { ...op, ...change } : op));
}

/** Returns whether the next operation may follow. */
async function sendOne(replica: Replica, run: Run, op: PendingOp): Promise<boolean> {
  const { chatId, outbox } = replica.options;
  const { id, body, status } = op;
  // It may arrive at any time from now on, so nothing may take its place.
  outbox?.mark(id, { state: 'sending' });
  if (status !== 'sending') {
    mark(replica, id, { status: 'sending' });
    publish(replica);
  }
  try {
    const stored = await replica.session.sendEntry(chatId, id, body, run.link.signal);
    if (isStopped(run)) return false;
    replica.log.takeSent(stored);
    replica.offline = false;
    replica.pacing.succeeded();
    return true;
  } catch (error) {
    if (isStopped(run)) return false;
    if (isFinalRefusal(error)) {
      mark(replica, id, { status: 'rejected', error: error.code });
      await bestEffort(outbox?.reject(id));
      return true;
    }
    failUnsent(replica);
    replica.offline = true;
    replica.pacing.failed(error);
    return false;
  } finally {
    if (!isStopped(run)) publish(replica);
  }
}

async function sendQueued(replica: Replica, run: Run): Promise<void> {
  try {
    while (!isStopped(run) && !replica.pacing.mustWait()) {
      const [next] = unsentOf(replica);
      if (!next || !(await sendOne(replica, run, next))) return;
    }
  } finally {
    // Cleared in the same turn as the last look at the queue, so that no send joins a finished loop.
    run.flushing = undefined;
  }
}

export function sendUnsent(replica: Replica, run: Run): Promise<void> {
  run.flushing ??= Promise.resolve().then(() => sendQueued(replica, run));
  return run.flushing;
}

export async function flush(replica: Replica, run: Run): Promise<void> {
  if (isStopped(run) || replica.pacing.mustWait()) return;
  if (!run.isRestored) return afterRestore(replica, run, () => flush(replica, run));
  await sendUnsent(replica, run);
  await save(replica, run);
}

export async function send(
  replica: Replica,
  run: Run,
  op: SpaceOp,
  id = idFor(replica, op),
): Promise<PendingOp> {
  if (isStopped(run)) throw new Error('space controller stopped');
  const { chatId, outbox } = replica.options;
  const queued: PendingOp = { id, body: encodeOp(op), status: 'sending' };
  replica.pending = [...replica.pending.filter((other) => other.id !== id), queued];
  // Started before any wait, so that the last edit of a closing screen is kept.
  const saving = outbox?.add({
    chatId,
    id,
    text: queued.body,
    createdAt: new Date().toISOString(),
  });
  publish(replica);
  await bestEffort(saving);
  await flush(replica, run);
  return replica.pending.find((pending) => pending.id === id) ?? queued;
}

export function dismiss(replica: Replica, run: Run, id: MessageId): void {
  if (isStopped(run)) return;
  replica.pending = replica.pending.filter((op) => op.id !== id || op.status !== 'rejected');
  void bestEffort(replica.options.outbox?.remove(id));
  publish(replica);
}

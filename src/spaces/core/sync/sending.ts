/**
 * Sends the user's operations in order, a few at a time only where the order can't matter. An
 * operation is in the outbox from the start and leaves it only when its effect is known or the user
 * dismisses its rejection.
 */
import { isFinalRefusal } from '#/base/errors';
import type { MessageId } from '#/base/ids';
import { serverWait } from '#/base/retry';
import { msLeft } from '#/base/wait';
import { encodeOp, type SpaceOp } from '#/spaces/core/ops/opFormat';
import { idFor } from './replacing';
import { bestEffort, failUnsent, isStopped, type Replica, type Run } from './replica';
import { afterRestore } from './restoring';
import { publish, save } from './settling';
import { nextToPost } from './sideBySide';
import type { PendingOp } from './types';

function mark(replica: Replica, id: MessageId, change: Partial<PendingOp>): void {
  replica.pending = replica.pending.map((op) => (op.id === id ? { ...op, ...change } : op));
}

/** Returns the failure after which all that is unsent has to wait. */
async function post(replica: Replica, run: Run, op: PendingOp): Promise<unknown> {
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
    if (isStopped(run)) return undefined;
    replica.log.takeSent(stored);
    replica.offline = false;
    replica.pacing.succeeded();
  } catch (error) {
    if (isStopped(run) || !isFinalRefusal(error)) return error;
    mark(replica, id, { status: 'rejected', error: error.code });
    await bestEffort(outbox?.reject(id));
  }
  if (!isStopped(run)) publish(replica);
  return undefined;
}

/** Returns whether the next operations may follow. */
async function postTogether(replica: Replica, run: Run, ops: readonly PendingOp[]) {
  const results = await Promise.all(ops.map((op) => post(replica, run, op)));
  const failures = results.filter((failure) => failure !== undefined);
  if (isStopped(run) || failures.length === 0) return true;
  failUnsent(replica);
  replica.offline = true;
  // One failure for the back-off: the one after which the server asks for the longest wait.
  const waitMs = (failure: unknown) => msLeft(serverWait(failure));
  replica.pacing.failed(failures.reduce((a, b) => (waitMs(b) > waitMs(a) ? b : a)));
  publish(replica);
  return false;
}

async function sendQueued(replica: Replica, run: Run): Promise<void> {
  try {
    while (!isStopped(run) && !replica.pacing.mustWait()) {
      const next = nextToPost(replica);
      if (next.length === 0 || !(await postTogether(replica, run, next))) return;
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

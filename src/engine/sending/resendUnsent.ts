/** The resend loop: delivers the texts that were left unsent, one chat after another. */
import type { MessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { isWaiting, waitFor } from '#/base/wait';
import type { OutboxItem } from '#/engine/queues.types';
import type { Engine, EngineState } from '#/engine/types';
import type { TextQueue } from './textQueue';

const BACKOFF_MAX_MS = 60_000;
const RESEND_AFTER_MS = 2000;

function backOff(state: EngineState) {
  const failures = Math.min((state.resendBackoff?.failures ?? 0) + 1, 6);
  const wait = waitFor(Math.min(BACKOFF_MAX_MS, 1000 * 2 ** failures));
  state.resendBackoff = { failures, wait };
}

/** Lists what an earlier start of the app left unsent, for the resend. Returns the whole outbox. */
export async function listUnsent({ state, queues }: Engine): Promise<OutboxItem[]> {
  const items = (await queues.outbox?.list()) ?? [];
  for (const { id, createdAt: _, afterSeq: __, rejected, ...message } of items) {
    if (!rejected && !state.unsentRetry.has(id)) state.unsentRetry.set(id, message);
  }
  state.isOutboxListed = true;
  return items;
}

/** A message that has left the outbox was delivered or removed in the meantime. */
function dropFinished({ unsentRetry }: EngineState, ids: MessageId[], items: OutboxItem[]) {
  const waiting = new Set(items.filter(({ rejected }) => !rejected).map(({ id }) => id));
  for (const id of ids) if (!waiting.has(id)) unsentRetry.delete(id);
}

export async function resendUnsent(engine: Engine, queue: TextQueue): Promise<void> {
  const { state } = engine;
  const { outbox } = engine.queues;
  const isBackingOff = isWaiting(state.resendBackoff?.wait);
  if (state.isResending || state.paused || isBackingOff) return;
  state.resendDue = false;
  const owner = engine.sendOwner();
  if (state.unsentRetry.size === 0 || !outbox || !owner.valid()) return;
  const isActive = () =>
    owner.valid() && engine.state === state && engine.queues.outbox === outbox && !state.paused;
  state.isResending = true;
  try {
    const ids = [...state.unsentRetry.keys()];
    const items = await outbox.list().catch(() => backOff(state));
    if (!items || !isActive()) return;
    state.resendBackoff = undefined;
    dropFinished(state, ids, items);
    for (const chatId of new Set([...state.unsentRetry.values()].map(({ chatId }) => chatId))) {
      if (isActive()) await queue.resendChat(chatId, owner);
    }
  } finally {
    state.isResending = false;
  }
}

/** Starts the resend loop after a short delay, unless the run has stopped by then. */
export function resendSoon(engine: Engine, runStop: AbortSignal): void {
  sleep(RESEND_AFTER_MS, runStop).then(
    () => engine.parts.texts.resendUnsent(),
    () => {
      // The sleep only rejects when the run has stopped.
    },
  );
}

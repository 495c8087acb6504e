/**
 * Sends one message of the outbox, a text or a file, in a few attempts. All have the same message id,
 * so that the server recognises a repeat. What a failure means for the entry is decided here.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { waitFor } from '#/base/wait';
import { E2EEError } from '#/crypto/E2EEError';
import { isStoreFailure } from '#/engine/chatErrors';
import type { Outbox, OutboxEntry, SendOwner, SendProgress } from '#/engine/queues.types';
import { untilPinIsRead } from '#/engine/sendTarget';
import type { Engine } from '#/engine/types';
import { markSent, setSendStatus } from './ownRows';
import { asNotSynced } from './postMessage';

const RESENDS = 3;
const UNSTORED_WAIT_MS = 60_000;

/** Another attempt can't help. The message is a notice for the user, unless it is empty. */
export class StoppedError extends Error {
  constructor(
    notice = '',
    readonly isRejected = false,
  ) {
    super(notice);
  }
}

export interface Delivery {
  readonly engine: Engine;
  readonly outbox: Outbox;
  readonly owner: SendOwner;
  readonly chatId: ChatId;
  readonly id: MessageId;
  /** Fires when the account's sign-in ends, or when the user cancels the message. */
  readonly signal: AbortSignal;
  readonly attempts: number;
  /**
   * Posts the message and stores its own copy. Resolves to its sequence number, or to undefined if an
   * earlier message must be resent first.
   */
  attempt(): Promise<number | undefined>;
}

/** It goes out by itself as soon as it can. */
export const isWaitingEntry = ({ state, rejected }: OutboxEntry) => !state && !rejected;

/** While passes fail the limit doesn't apply, because the first successful pass resets the counts. */
export const hasResendsLeft = ({ isSyncFailing }: Engine, resends = 0) =>
  resends < RESENDS || isSyncFailing;

const entryOf = ({ outbox, id }: Delivery) => outbox.entries().find((entry) => entry.id === id);

async function finish({ engine, outbox, chatId, id }: Delivery, seq: number) {
  markSent(engine, chatId, id, seq);
  await outbox.remove(id).catch(() => {
    // The leftover entry is posted again after a restart, and the server ignores the repeat.
  });
  engine.kickPass(chatId);
}

async function stop({ engine, outbox, chatId, id }: Delivery, error: StoppedError) {
  if (error.message) engine.notice(error.message);
  if (!error.isRejected) return { state: 'stopped' } as const;
  setSendStatus(engine, chatId, [id], 'failed', true);
  await outbox.reject(id).catch(() => {
    // Without the mark it is posted once more after a restart, and refused again.
  });
  return {};
}

/** Returns what becomes of the entry if it is still there. */
async function attemptAll(delivery: Delivery): Promise<SendProgress> {
  const { engine, owner, signal, chatId, id } = delivery;
  const { holds } = engine.parts;
  const isOver = () => !owner.valid() || signal.aborted || !entryOf(delivery);
  let delay = 0;
  let lastError: unknown;
  for (let n = 0; n < delivery.attempts; n++) {
    try {
      if (!(await holds.waitHeld(owner, id, delay, signal))) return { state: 'left' };
      await untilPinIsRead(engine, chatId, signal);
      if (isOver()) return {};
      const seq = await delivery.attempt();
      if (seq !== undefined) await finish(delivery, seq);
      return {};
    } catch (error) {
      if (isOver()) return {};
      if (error instanceof StoppedError) return stop(delivery, error);
      if (error instanceof E2EEError) engine.input.onE2EEError?.(error, chatId);
      const next = holds.retryDelay(asNotSynced(engine, error), n, id);
      if (next === undefined) return { state: 'left' };
      delay = next;
      lastError = error;
    }
  }
  // However long the storage stays full, that doesn't use up the resends.
  if (isStoreFailure(lastError)) return { resends: 0, pause: waitFor(UNSTORED_WAIT_MS) };
  const { resends = 0 } = entryOf(delivery)!;
  return hasResendsLeft(engine, resends) ? { resends: resends + 1 } : { state: 'left' };
}

/**
 * Resolves to false if the message will be resent by itself, for which later ones must wait. Never
 * rejects.
 */
export async function deliver(delivery: Delivery): Promise<boolean> {
  const { engine, outbox, owner, chatId, id } = delivery;
  outbox.mark(id, { state: 'sending' });
  setSendStatus(engine, chatId, [id], 'sending');
  const progress = await attemptAll(delivery);
  const entry = entryOf(delivery);
  // It was sent or refused, or the user has cancelled or removed it.
  if (entry?.state !== 'sending' || entry.rejected) return true;
  outbox.mark(id, { state: undefined, ...progress });
  if (!owner.valid()) return true;
  setSendStatus(engine, chatId, [id], 'failed');
  return progress.state !== undefined;
}

/** The waits before the next attempt to send a message, by message id. Texts and files share them. */
import { ApiError, isUnanswered } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { createListeners } from '#/base/listeners';
import { backoff, deliveryRetryDelay, serverWait, sleep } from '#/base/retry';
import { createKeyedSerial } from '#/base/serial';
import { createSignal } from '#/base/signal';
import { msLeft, type Wait } from '#/base/wait';
import type { SendOwner } from '#/engine/queues.types';

const LONGEST_WAIT_MS = 15 * 60_000;

export interface SendHolds {
  /**
   * Waits for the delay, and until the server allows another post. Returns false if that is too far
   * off.
   */
  waitHeld(
    owner: SendOwner,
    id: MessageId,
    delayMs: number,
    signal?: AbortSignal,
  ): Promise<boolean>;
  /** The delay before the next attempt, or undefined if retrying now is pointless. */
  retryDelay(error: unknown, attempt: number, id: MessageId): number | undefined;
  /** The server is reachable again: ends the delays after attempts that got no answer. */
  endOutage(): void;
  /**
   * Begins no attempt to send the message during the work, which may cancel it. Given a chat, none of
   * its files is posted.
   */
  holdDuring<T>(id: MessageId | ChatId, work: () => Promise<T>): Promise<T>;
  /** Waits until no such work runs. */
  untilReleased(id: MessageId | ChatId): Promise<void>;
  drop(id: MessageId): void;
  clear(): void;
}

export function createSendHolds(): SendHolds {
  /** Asked for by the server with a 429. */
  const waits = new Map<MessageId, Wait>();
  const unanswered = new Set<MessageId>();
  const outageEnd = createListeners();
  const inTurn = createKeyedSerial();
  const untilReleased = (id: MessageId | ChatId) => inTurn(id, () => {});
  return {
    untilReleased,
    async waitHeld(owner, id, delayMs, signal = owner.signal) {
      const wakes = unanswered.delete(id) ? outageEnd : undefined;
      if (delayMs > 0) await sleep(delayMs, signal, wakes);
      const wait = msLeft(waits.get(id));
      if (wait > LONGEST_WAIT_MS) return false;
      if (wait > 0) await sleep(wait, signal);
      await untilReleased(id);
      owner.check();
      waits.delete(id);
      return true;
    },
    retryDelay(error, attempt, id) {
      if (error instanceof ApiError && error.status === 429) {
        waits.set(id, serverWait(error));
      }
      // The sign-in expired early, for example because the clock was set, and is being renewed.
      if (error instanceof ApiError && error.status === 401) return backoff(attempt, 8000);
      if (isUnanswered(error)) unanswered.add(id);
      return deliveryRetryDelay(error, attempt, LONGEST_WAIT_MS);
    },
    endOutage: outageEnd.notify,
    async holdDuring(id, work) {
      const end = createSignal();
      void inTurn(id, () => end.fired);
      return work().finally(end.fire);
    },
    drop: (id) => void waits.delete(id),
    clear: () => waits.clear(),
  };
}

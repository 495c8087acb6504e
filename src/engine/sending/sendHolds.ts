/** The waits that the server asked for with a 429 answer, by message id. Texts and files share them. */
import { ApiError } from '#/base/errors';
import { deliveryRetryDelay, sleep } from '#/base/retry';
import type { SendOwner } from '#/engine/queues.types';

const LONGEST_WAIT_MS = 15 * 60_000;

export interface SendHolds {
  /** Waits until the message may be posted again. Returns false at once if that is too far off. */
  waitHeld(owner: SendOwner, id: string, signal?: AbortSignal): Promise<boolean>;
  /** The delay before the next attempt, or undefined if retrying now is pointless. */
  retryDelay(error: unknown, attempt: number, id: string): number | undefined;
  drop(id: string): void;
  clear(): void;
}

export function createSendHolds(): SendHolds {
  const heldUntil = new Map<string, number>();
  return {
    async waitHeld(owner, id, signal = owner.signal) {
      const wait = (heldUntil.get(id) ?? 0) - Date.now();
      if (wait > LONGEST_WAIT_MS) return false;
      if (wait > 0) await sleep(wait, signal);
      owner.check();
      heldUntil.delete(id);
      return true;
    },
    retryDelay(error, attempt, id) {
      if (error instanceof ApiError && error.status === 429) {
        heldUntil.set(id, Date.now() + (error.retryAfter ?? 5) * 1000);
      }
      return deliveryRetryDelay(error, attempt, LONGEST_WAIT_MS);
    },
    drop: (id) => void heldUntil.delete(id),
    clear: () => heldUntil.clear(),
  };
}

/** The waits that the server asked for with a 429 answer, by message id. Texts and files share them. */
import { ApiError } from '#/base/errors';
import { deliveryRetryDelay, serverWait, sleep } from '#/base/retry';
import { msLeft, type Wait } from '#/base/wait';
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
  const waits = new Map<string, Wait>();
  return {
    async waitHeld(owner, id, signal = owner.signal) {
      const wait = msLeft(waits.get(id));
      if (wait > LONGEST_WAIT_MS) return false;
      if (wait > 0) await sleep(wait, signal);
      owner.check();
      waits.delete(id);
      return true;
    },
    retryDelay(error, attempt, id) {
      if (error instanceof ApiError && error.status === 429) {
        waits.set(id, serverWait(error));
      }
      return deliveryRetryDelay(error, attempt, LONGEST_WAIT_MS);
    },
    drop: (id) => void waits.delete(id),
    clear: () => waits.clear(),
  };
}

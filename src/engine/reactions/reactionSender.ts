/**
 * Rate-limits the reaction requests of one sign-in: one at a time, with a short gap between them,
 * and none while the server's Retry-After lasts.
 */
import { serverRetryAt, sleep } from '#/base/retry';
import type { ReactionSender } from '#/engine/queues.types';
import { createQueue } from '#/engine/sending/jobQueue';

const GAP_MS = 100;

const senders = new WeakMap<AbortSignal, ReactionSender>();

function createReactionSender(): ReactionSender {
  const queue = createQueue(1);
  let retryAt = 0;
  let gapEndsAt = 0;
  return {
    get retryAt() {
      return retryAt;
    },
    send: (signal, job) =>
      queue.run(async () => {
        if (Date.now() < retryAt) return false;
        const gap = gapEndsAt - Date.now();
        if (gap > 0) await sleep(gap, signal);
        try {
          await job();
          return true;
        } catch (error) {
          retryAt = Math.max(retryAt, serverRetryAt(error));
          throw error;
        } finally {
          gapEndsAt = Date.now() + GAP_MS;
        }
      }, signal),
  };
}

export function oneReactionSender(account: AbortSignal): ReactionSender {
  const sender = senders.get(account) ?? createReactionSender();
  senders.set(account, sender);
  return sender;
}

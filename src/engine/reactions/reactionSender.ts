/**
 * Every reaction request of one sign-in passes here: one at a time, with a short rest between two,
 * and none while the server asks us to wait.
 */
import { serverRetryAt, sleep } from '#/base/retry';
import type { ReactionSender } from '#/engine/queues.types';
import { createQueue } from '#/engine/sending/jobQueue';

const REST_MS = 100;

const senders = new WeakMap<AbortSignal, ReactionSender>();

function createReactionSender(): ReactionSender {
  const queue = createQueue(1);
  let retryAt = 0;
  let restedAt = 0;
  return {
    get retryAt() {
      return retryAt;
    },
    send: (signal, job) =>
      queue.run(async () => {
        if (Date.now() < retryAt) return false;
        const rest = restedAt - Date.now();
        if (rest > 0) await sleep(rest, signal);
        try {
          await job();
          return true;
        } catch (error) {
          retryAt = Math.max(retryAt, serverRetryAt(error));
          throw error;
        } finally {
          restedAt = Date.now() + REST_MS;
        }
      }, signal),
  };
}

export function reactionSender(account: AbortSignal): ReactionSender {
  const sender = senders.get(account) ?? createReactionSender();
  senders.set(account, sender);
  return sender;
}

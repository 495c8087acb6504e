/**
 * Rate-limits the reaction requests of one sign-in: one at a time, with a short gap between them,
 * and none while the server's Retry-After lasts.
 */
import { serverWait, sleep } from '#/base/retry';
import { isWaiting, longerWait, msLeft, NO_WAIT, waitFor } from '#/base/wait';
import type { ReactionSender } from '#/engine/queues.types';
import { createQueue } from '#/engine/sending/jobQueue';

const GAP_MS = 100;

const senders = new WeakMap<AbortSignal, ReactionSender>();

function createReactionSender(): ReactionSender {
  const queue = createQueue(1);
  let wait = NO_WAIT;
  let gap = NO_WAIT;
  return {
    get wait() {
      return wait;
    },
    send: (signal, job) =>
      queue.run(async () => {
        if (isWaiting(wait)) return false;
        if (isWaiting(gap)) await sleep(msLeft(gap), signal);
        try {
          await job();
          return true;
        } catch (error) {
          wait = longerWait(wait, serverWait(error));
          throw error;
        } finally {
          gap = waitFor(GAP_MS);
        }
      }, signal),
  };
}

export function oneReactionSender(account: AbortSignal): ReactionSender {
  const sender = senders.get(account) ?? createReactionSender();
  senders.set(account, sender);
  return sender;
}

/**
 * Runs jobs in the order they came, a fixed number at a time. A job that is cancelled while it
 * waits is never called; one that runs watches its signal itself.
 */

import type { JobQueue } from '#/engine/queues.types';
import { reasonOf } from '#/net/http/linkedSignal';

const CANCELLED = 'queued job cancelled';

export function createQueue(limit: number): JobQueue {
  let waiting: (() => Promise<void>)[] = [];
  let active = 0;

  function startNext() {
    while (active < limit && waiting.length > 0) {
      const start = waiting.shift()!;
      active += 1;
      void start().then(() => {
        active -= 1;
        startNext();
      });
    }
  }

  return {
    run: <T>(job: () => Promise<T>, signal?: AbortSignal) =>
      new Promise<T>((resolve, reject) => {
        const cancel = () => {
          waiting = waiting.filter((other) => other !== start);
          reject(reasonOf(signal!, CANCELLED));
        };
        async function start() {
          signal?.removeEventListener('abort', cancel);
          // Lets the caller cancel synchronously after queueing the job.
          await undefined;
          if (signal?.aborted) reject(reasonOf(signal, CANCELLED));
          else await job().then(resolve, reject);
        }
        if (signal?.aborted) {
          cancel();
          return;
        }
        signal?.addEventListener('abort', cancel, { once: true });
        waiting.push(start);
        startNext();
      }),
  };
}

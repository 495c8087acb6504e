/**
 * Runs jobs, at most `atOnce` at a time. Whenever there is room, `next` names the next job; without
 * one, it is asked again when a running job has ended. Settles when no job is left or running.
 */
export async function runJobs(
  atOnce: number,
  next: () => Promise<(() => Promise<void>) | undefined>,
): Promise<void> {
  const running = new Set<Promise<void>>();
  try {
    for (;;) {
      const job = running.size < atOnce ? await next() : undefined;
      if (job) {
        const work: Promise<void> = job().then(() => void running.delete(work));
        running.add(work);
      } else if (running.size > 0) await Promise.race(running);
      else return;
    }
  } finally {
    // After an error, the caller must be able to start anew without an overlap.
    await Promise.allSettled(running);
  }
}

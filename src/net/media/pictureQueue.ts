/**
 * Decides which picture is downloaded next: a few at a time, those on screen first. On a slow line,
 * the many pictures of a chat would otherwise hold up each other and every text.
 */
import { reasonOf } from '#/net/http/linkedSignal';

/** The phone sends five requests at once, and texts need some of them. */
const AT_ONCE = 3;
const MOST_SEEN = 100;

export function createPictureQueue() {
  const waiting = new Set<{ id: string; start(): void }>();
  const running = new Set<string>();
  /** Ids of pictures that were on screen, the latest first. */
  let seen: string[] = [];

  function startNext(ended?: string) {
    if (running.size >= AT_ONCE) return;
    // Another view of the same picture waits until it has ended, and then finds it in the cache.
    const ready = [...waiting].filter(({ id }) => !running.has(id));
    const first = [ended, ...seen].find((id) => ready.some((one) => one.id === id));
    const next = ready.find(({ id }) => id === first) ?? ready[0];
    if (!next) return;
    waiting.delete(next);
    running.add(next.id);
    next.start();
  }

  return {
    /** Takes the ids of the pictures that are on screen now. */
    loadFirst(ids: string[]) {
      seen = [...new Set([...ids, ...seen])].slice(0, MOST_SEEN);
    },
    /** Aborting gives up the picture's place. */
    async run<T>(id: string, signal: AbortSignal, load: () => Promise<T>): Promise<T> {
      await new Promise<void>((start, fail) => {
        const own = { id, start };
        const leave = () => {
          waiting.delete(own);
          fail(reasonOf(signal));
        };
        signal.addEventListener('abort', leave, { once: true });
        waiting.add(own);
        startNext();
      });
      try {
        return await load();
      } finally {
        running.delete(id);
        startNext(id);
      }
    },
  };
}

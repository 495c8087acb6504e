/**
 * Decides which picture is downloaded next: a few at a time, those on screen first. On a slow line,
 * the many pictures of a chat would otherwise hold up each other and every text.
 */
import { reasonOf } from '#/net/http/linkedSignal';

/** The phone sends five requests at once, and texts need some of them. */
const AT_ONCE = 3;
const MOST_SEEN = 100;
/** Looking for a picture on the device takes much less, unless the store hangs. */
const LOOK_UP_MS = 2_000;

interface Request {
  readonly id: string;
  /** Pictures on screen that are "looked up" may need the next places; "late" ones don't count. */
  state: 'looked up' | 'late' | 'waiting' | 'loading';
  start(): void;
}

export function createPictureQueue() {
  const requests = new Set<Request>();
  let onScreen: string[] = [];
  /** Ids of pictures that were on screen, the latest first. */
  let seen: string[] = [];

  function nextOf(all: Request[], ended?: string): Request | undefined {
    const loading = all.filter(({ state }) => state === 'loading').map(({ id }) => id);
    if (loading.length >= AT_ONCE) return undefined;
    const isAwaited = all.some(({ id, state }) => state === 'looked up' && onScreen.includes(id));
    const ready = all.filter(
      ({ id, state }) =>
        state === 'waiting' &&
        // Another view of the same picture waits until it has ended, and then finds it in the cache.
        !loading.includes(id) &&
        (!isAwaited || onScreen.includes(id)),
    );
    const first = [ended, ...seen].find((id) => ready.some((one) => one.id === id));
    return ready.find(({ id }) => id === first) ?? ready[0];
  }

  function startNext(ended?: string) {
    for (let next = nextOf([...requests], ended); next; next = nextOf([...requests])) {
      next.state = 'loading';
      next.start();
    }
  }

  const turnOf = (own: Request, signal: AbortSignal) =>
    new Promise<void>((start, fail) => {
      signal.addEventListener('abort', () => fail(reasonOf(signal)), { once: true });
      own.start = start;
      own.state = 'waiting';
      startNext();
    });

  return {
    /** Takes the ids of the pictures that are on screen now. */
    loadFirst(ids: string[]) {
      onScreen = ids;
      seen = [...new Set([...ids, ...seen])].slice(0, MOST_SEEN);
    },
    /** Loads what `lookUp` doesn't find on the device. Aborting gives up the picture's place. */
    async run<T>(
      id: string,
      signal: AbortSignal,
      lookUp: () => Promise<T | null>,
      load: () => Promise<T>,
    ): Promise<T> {
      const own: Request = { id, state: 'looked up', start() {} };
      requests.add(own);
      const timer = setTimeout(() => {
        own.state = 'late';
        startNext();
      }, LOOK_UP_MS);
      try {
        const found = await lookUp().finally(() => clearTimeout(timer));
        if (found) return found;
        await turnOf(own, signal);
        return await load();
      } finally {
        requests.delete(own);
        startNext(id);
      }
    },
  };
}

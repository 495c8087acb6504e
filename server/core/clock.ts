/**
 * The server's clock, used for timestamps, expiry, schedules and the `Date` header. It follows the
 * system clock; when a test advances it, due timers run in order.
 */
export interface Clock {
  now(): number;
  /** Runs once at the given time, and returns a function that cancels it. */
  at(time: number, run: () => unknown): () => void;
  /**
   * Advances the clock. Each due timer runs at its own time, including timers set along the way.
   */
  advance(ms: number): Promise<void>;
  /** Cancels all timers and follows the system clock again. */
  reset(): void;
}

interface Planned {
  time: number;
  run: () => unknown;
}

/** Timers can't wait longer than this; a longer wait is cut into several. */
const longestTimerMs = 2 ** 31 - 1;

export function createClock(startAt?: number): Clock {
  const planned = new Set<Planned>();
  let offset = startAt === undefined ? 0 : startAt - Date.now();
  let standing: number | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const now = () => standing ?? Date.now() + offset;

  function earliest(): Planned | undefined {
    let first: Planned | undefined;
    for (const one of planned) if (!first || one.time < first.time) first = one;
    return first;
  }

  function arm() {
    clearTimeout(timer);
    timer = undefined;
    const next = earliest();
    if (!next) return;
    timer = setTimeout(tick, Math.min(Math.max(0, next.time - now()), longestTimerMs));
    // A pending timer alone must not keep the process alive.
    (timer as { unref?: () => void }).unref?.();
  }

  function tick() {
    for (let next = earliest(); next && next.time <= now(); next = earliest()) {
      planned.delete(next);
      next.run();
    }
    arm();
  }

  async function advance(ms: number) {
    const end = now() + ms;
    for (let next = earliest(); next && next.time <= end; next = earliest()) {
      planned.delete(next);
      standing = Math.max(now(), next.time);
      const running = next.run();
      if (running instanceof Promise) await running;
    }
    standing = undefined;
    offset = end - Date.now();
    arm();
  }

  return {
    now,
    at(time, run) {
      const one = { time, run };
      planned.add(one);
      arm();
      return () => {
        planned.delete(one);
        arm();
      };
    },
    advance,
    reset() {
      planned.clear();
      standing = undefined;
      offset = startAt === undefined ? 0 : startAt - Date.now();
      arm();
    },
  };
}

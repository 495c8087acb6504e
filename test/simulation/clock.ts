/**
 * A fake clock for the whole process. Timers fire one by one, and all work that a timer started
 * finishes before the next one fires, which makes a run repeatable.
 */
import { vi } from 'vitest';

interface Timer {
  /** In the time of `elapsedMs`. */
  at: number;
  run(): void;
  everyMs?: number;
}

const realTurn = setImmediate;

/** The number of store and server calls in progress. */
const busy = { store: 0, server: 0 };

export async function tracked<T>(of: keyof typeof busy, work: Promise<T>): Promise<T> {
  busy[of] += 1;
  try {
    return await work;
  } finally {
    busy[of] -= 1;
  }
}

const QUIET_TURNS = 8;
/** Work that takes more turns than this is waiting for a timer. */
const SERVER_TURNS = 100;
const STORE_TURNS = 2000;

/** Runs the real event loop until the stores and the server are idle. */
async function untilIdle() {
  let quiet = 0;
  for (let turn = 0; quiet < QUIET_TURNS && turn < STORE_TURNS; turn++) {
    await new Promise((resolve) => realTurn(resolve));
    const isBusy = busy.store > 0 || (busy.server > 0 && turn < SERVER_TURNS);
    quiet = isBusy ? 0 : quiet + 1;
  }
}

let elapsed = 0;

/** The time since the start of the run. Unlike the date, it can't be changed. */
export const elapsedMs = () => elapsed;

export interface SimulatedClock {
  pass(ms: number): Promise<void>;
  /** Changes the date by this much, as when the user or the network corrects it. */
  shift(ms: number): void;
  close(): void;
}

export function createSimulatedClock(start: number): SimulatedClock {
  const real = { setTimeout, clearTimeout, setInterval, clearInterval };
  const timers = new Map<number, Timer>();
  let lastId = 0;
  let dateAtStart = start;
  elapsed = 0;

  function setElapsed(ms: number) {
    elapsed = ms;
    vi.setSystemTime(dateAtStart + ms);
  }

  const plan = (run: () => void, ms = 0, everyMs?: number) => {
    lastId += 1;
    // Round up: a timer that fires early would be set again endlessly.
    timers.set(lastId, { at: elapsed + Math.ceil(Math.max(0, ms)), run, everyMs });
    return lastId;
  };
  const cancel = (id: number) => void timers.delete(id);
  vi.useFakeTimers({ now: start, toFake: ['Date'] });
  Object.assign(globalThis, {
    setTimeout: (run: () => void, ms?: number) => plan(run, ms),
    setInterval: (run: () => void, ms = 1) => plan(run, ms, ms),
    clearTimeout: cancel,
    clearInterval: cancel,
  });

  function earliest(): [number, Timer] | undefined {
    let first: [number, Timer] | undefined;
    for (const entry of timers) if (!first || entry[1].at < first[1].at) first = entry;
    return first;
  }

  return {
    async pass(ms) {
      const end = elapsed + ms;
      await untilIdle();
      for (let next = earliest(); next && next[1].at <= end; next = earliest()) {
        const [id, timer] = next;
        setElapsed(Math.max(elapsed, timer.at));
        if (timer.everyMs === undefined) timers.delete(id);
        else timer.at += timer.everyMs;
        timer.run();
        await untilIdle();
      }
      setElapsed(end);
    },
    shift(ms) {
      dateAtStart += ms;
      setElapsed(elapsed);
    },
    close() {
      Object.assign(globalThis, real);
      vi.useRealTimers();
    },
  };
}

/**
 * Timers for everything that polls or retries in the background: a re-armable ticker, and a loop
 * that runs one pass at a time and never before the times at which the server allows it.
 */
import { longerWait, msLeft, NO_WAIT, type Wait, waitFor } from '#/base/wait';

/** The longest delay that a timer takes: about 24.8 days. */
export const RETRY_TIMER_MAX = 2_147_483_647;

export interface Timers {
  set(run: () => void, ms: number): unknown;
  clear(timer: unknown): void;
}

const platformTimers: Timers = {
  set: (run, ms) => setTimeout(run, ms),
  clear: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
};

export interface Ticker {
  /** Replaces the pending run. */
  arm(ms: number): void;
  cancel(): void;
  readonly pending: boolean;
}

export function createTicker(run: () => void, timers: Timers = platformTimers): Ticker {
  let timer: { handle: unknown } | undefined;
  const cancel = () => {
    if (timer) timers.clear(timer.handle);
    timer = undefined;
  };
  return {
    arm(ms) {
      cancel();
      const fire = () => {
        timer = undefined;
        run();
      };
      timer = { handle: timers.set(fire, Math.max(0, ms)) };
    },
    cancel,
    get pending() {
      return timer !== undefined;
    },
  };
}

export interface SyncLoop {
  arm(ms: number): void;
  /**
   * Runs a pass as soon as the minimum gap and the holds allow, after the current one if one is
   * running.
   */
  wake(): void;
  /** Delays the next pass by this long, replacing the previous hold. */
  hold(ms: number): void;
  /** No pass during this wait; never shortened. */
  holdDuring(wait: Wait): void;
  /** Lifts `hold`, but not `holdDuring`. */
  retryNow(): void;
  stop(): void;
}

/**
 * The job returns the delay until its next pass, or nothing to wait for `wake`. It must handle its
 * own failures: after an uncaught one the loop also waits for `wake`.
 */
export function createSyncLoop(
  job: () => Promise<number | null | undefined> | number | null | undefined,
  minGapMs: number,
  timers?: Timers,
): SyncLoop {
  let isRunning = false;
  let isRerunWanted = false;
  let isStopped = false;
  let gap = NO_WAIT;
  let held = NO_WAIT;
  let imposed = NO_WAIT;
  const ticker = createTicker(() => void pass(), timers);

  const arm = (ms: number) => {
    if (!isStopped) ticker.arm(Math.min(RETRY_TIMER_MAX, Math.max(ms, msLeft(imposed))));
  };
  const heldMs = () => Math.max(msLeft(held), msLeft(imposed));
  const soon = () => Math.max(msLeft(gap), heldMs());

  async function pass() {
    if (isStopped) return;
    if (heldMs() > 0) {
      arm(heldMs());
      return;
    }
    if (isRunning) {
      isRerunWanted = true;
      return;
    }
    isRunning = true;
    gap = waitFor(minGapMs);
    let delay: number | null | undefined;
    try {
      delay = await job();
    } finally {
      isRunning = false;
    }
    if (isRerunWanted) arm(soon());
    else if (typeof delay === 'number') arm(delay);
    isRerunWanted = false;
  }

  const wake = () => {
    if (isRunning) isRerunWanted = true;
    arm(soon());
  };

  return {
    arm,
    wake,
    hold(ms) {
      held = waitFor(ms);
    },
    holdDuring(wait) {
      imposed = longerWait(imposed, wait);
    },
    retryNow() {
      held = NO_WAIT;
      wake();
    },
    stop() {
      isStopped = true;
      ticker.cancel();
    },
  };
}

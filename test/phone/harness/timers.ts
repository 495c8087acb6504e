/** The timer globals of one app process: ids are numbers, and all timers end with the process. */
type Callback = (...values: unknown[]) => void;

const FRAME_MS = 16;
/** Without the timers up to this delay, a screen doesn't come to rest. */
const LAYOUT_MS = 100;

const systemNow = Date.now;
let pausedMs = 0;
let pausedSince: number | undefined;
const totalPausedMs = () =>
  pausedMs + (pausedSince === undefined ? 0 : performance.now() - pausedSince);

/**
 * Time stands still for the apps and the local server while `work` runs, so that nothing times out.
 * Only the timers that a layout needs go on, and the phone's clock, which may differ anyway.
 */
export async function whileTimePauses(work: () => Promise<void>): Promise<void> {
  if (pausedSince !== undefined) return work();
  // The server's clock is based on this one.
  Date.now = () => systemNow() - totalPausedMs();
  pausedSince = performance.now();
  try {
    await work();
  } finally {
    pausedMs = totalPausedMs();
    pausedSince = undefined;
  }
}

/** The time that `performance.now` tells the app. */
export const runningMs = () => performance.now() - totalPausedMs();

export function createTimers(ended: AbortSignal, reportFault: (text: string) => void) {
  const running = new Map<number, NodeJS.Timeout>();
  /** The timers without a delay: React's scheduler, and native answers on their way. */
  const immediate = new Set<number>();
  let lastId = 0;

  const starter =
    (repeats: boolean) =>
    (callback: Callback, delayMs = 0, ...values: unknown[]): number => {
      const id = ++lastId;
      let pausedBefore = totalPausedMs();
      const run = () => {
        const missingMs = delayMs > LAYOUT_MS ? totalPausedMs() - pausedBefore : 0;
        pausedBefore += missingMs;
        if (missingMs > 0 && repeats) return;
        if (missingMs > 0) return void running.set(id, setTimeout(run, missingMs));
        if (!repeats) clear(id);
        try {
          callback(...values);
        } catch (error) {
          reportFault((error as Error | undefined)?.stack ?? String(error));
        }
      };
      if (ended.aborted) return id;
      running.set(id, (repeats ? setInterval : setTimeout)(run, delayMs));
      if (!repeats && delayMs <= 0) immediate.add(id);
      return id;
    };
  function clear(id: number) {
    clearTimeout(running.get(id));
    running.delete(id);
    immediate.delete(id);
  }
  ended.addEventListener('abort', () => {
    for (const id of running.keys()) clear(id);
  });

  const once = starter(false);
  const globals = {
    setTimeout: once,
    setInterval: starter(true),
    requestAnimationFrame: (callback: Callback) =>
      once(() => callback(performance.now()), FRAME_MS),
    clearTimeout: clear,
    clearInterval: clear,
    cancelAnimationFrame: clear,
  };
  return { globals, isBusy: () => immediate.size > 0 };
}

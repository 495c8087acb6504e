/** The timer globals of one app process: ids are numbers, and all timers end with the process. */
type Callback = (...values: unknown[]) => void;

const FRAME_MS = 16;

export function createTimers(ended: AbortSignal, reportFault: (text: string) => void) {
  const running = new Map<number, NodeJS.Timeout>();
  /** The timers without a delay: React's scheduler, and native answers on their way. */
  const immediate = new Set<number>();
  let lastId = 0;

  const starter =
    (repeats: boolean) =>
    (callback: Callback, delayMs = 0, ...values: unknown[]): number => {
      const id = ++lastId;
      const run = () => {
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

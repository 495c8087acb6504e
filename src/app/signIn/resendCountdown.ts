/** Counts the seconds until another code may be asked for. */
export function createResendCountdown(onSecond: (secondsLeft: number) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(timer);

  return {
    /** Starts again from `seconds`. Follows the clock, because timers stop in the background. */
    start(seconds: number) {
      const end = Date.now() + seconds * 1000;
      const tick = () => {
        const leftMs = Math.max(0, end - Date.now());
        onSecond(Math.ceil(leftMs / 1000));
        if (leftMs > 0) timer = setTimeout(tick, leftMs % 1000 || 1000);
      };
      stop();
      tick();
    },
    stop,
  };
}

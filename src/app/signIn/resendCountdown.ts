/** Counts the seconds until another code may be asked for. */
import { msLeft, waitFor } from '#/base/wait';

export function createResendCountdown(onSecond: (secondsLeft: number) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(timer);

  return {
    /** Starts again from `seconds`. Follows the clock, because timers stop in the background. */
    start(seconds: number) {
      const wait = waitFor(seconds * 1000);
      const tick = () => {
        const leftMs = msLeft(wait);
        onSecond(Math.ceil(leftMs / 1000));
        if (leftMs > 0) timer = setTimeout(tick, leftMs % 1000 || 1000);
      };
      stop();
      tick();
    },
    stop,
  };
}

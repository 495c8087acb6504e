/** A wait that is shown in seconds. It follows the clock, because timers stop in the background. */
import { useEffect, useState } from 'react';
import { msLeft, waitFor } from './wait';

/** Reports the seconds left, rounded up, at once and with each second that passes. */
export function createCountdown(onSecond: (secondsLeft: number) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(timer);

  return {
    /** Replaces the wait before it. */
    start(waitMs: number) {
      const wait = waitFor(waitMs);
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

/** Gives the seconds left and a function that starts a new wait. */
export function useCountdown(): [secondsLeft: number, start: (waitMs: number) => void] {
  const [secondsLeft, setSecondsLeft] = useState(0);
  const [countdown] = useState(() => createCountdown(setSecondsLeft));
  useEffect(() => countdown.stop, [countdown]);
  return [secondsLeft, countdown.start];
}

/** A wait that is shown in seconds. It follows the clock, so time in the background counts too. */
import { useCallback, useEffect, useState } from 'react';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';

const TICK_MS = 500;

/** Gives the seconds left, rounded up, and a function that starts a new wait. */
export function useCountdown(): [secondsLeft: number, start: (waitMs: number) => void] {
  const [{ wait, leftMs }, setState] = useState({ wait: NO_WAIT, leftMs: 0 });
  const isRunning = leftMs > 0;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setState({ wait, leftMs: msLeft(wait) }), TICK_MS);
    return () => clearInterval(timer);
  }, [wait, isRunning]);
  const start = useCallback((waitMs: number) => {
    setState({ wait: waitFor(waitMs), leftMs: Math.max(0, waitMs) });
  }, []);
  return [Math.ceil(leftMs / 1000), start];
}

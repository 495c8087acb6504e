/** A wait that is shown in seconds. It follows the clock, so time in the background counts too. */
import { useCallback, useEffect, useState } from 'react';

const TICK_MS = 500;

/** Gives the seconds left, rounded up, and a function that starts a new wait. */
export function useCountdown(): [secondsLeft: number, start: (waitMs: number) => void] {
  const [{ endsAt, now }, setTimes] = useState({ endsAt: 0, now: 0 });
  const isRunning = endsAt > now;
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setTimes((old) => ({ ...old, now: Date.now() })), TICK_MS);
    return () => clearInterval(timer);
  }, [isRunning]);
  const start = useCallback((waitMs: number) => {
    const startedAt = Date.now();
    setTimes({ endsAt: startedAt + waitMs, now: startedAt });
  }, []);
  return [isRunning ? Math.ceil((endsAt - now) / 1000) : 0, start];
}

/** Throttles a value: the copy changes at most once per interval, to the latest value. */
import { useEffect, useRef, useState } from 'react';

export function useSettled<V>(value: V, windowMs = 10_000): V {
  const [settled, setSettled] = useState(value);
  const appliedAt = useRef(0);
  useEffect(() => {
    const waitMs = Math.max(0, appliedAt.current + windowMs - Date.now());
    const timer = setTimeout(() => {
      appliedAt.current = Date.now();
      setSettled(() => value);
    }, waitMs);
    return () => clearTimeout(timer);
  }, [value, windowMs]);
  return settled;
}

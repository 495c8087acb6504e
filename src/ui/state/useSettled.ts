/** Throttles a value: the copy changes at most once per interval, to the latest value. */
import { useEffect, useRef, useState } from 'react';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';

export function useSettled<V>(value: V, windowMs = 10_000): V {
  const [settled, setSettled] = useState(value);
  const gap = useRef(NO_WAIT);
  useEffect(() => {
    const timer = setTimeout(() => {
      gap.current = waitFor(windowMs);
      setSettled(() => value);
    }, msLeft(gap.current));
    return () => clearTimeout(timer);
  }, [value, windowMs]);
  return settled;
}

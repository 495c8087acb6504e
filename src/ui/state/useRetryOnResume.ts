/** Repeats a failed load when the connection is back or the app returns to the foreground. */
import { useEffect, useRef } from 'react';
import { onReaderResume } from '#/net/http/readPolicy';

/** Pass `retry` only while the load is in its failed state. */
export function useRetryOnResume(retry: (() => void) | undefined): void {
  const latest = useRef(retry);
  latest.current = retry;
  useEffect(() => onReaderResume(() => latest.current?.()), []);
}

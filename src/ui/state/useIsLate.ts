/** True once the calling component has been shown for a while: most answers come sooner. */
import { useEffect, useState } from 'react';

const QUIET_MS = 600;

export function useIsLate(): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), QUIET_MS);
    return () => clearTimeout(timer);
  }, []);
  return isLate;
}

/** Builds an operation and sends it without waiting. The sync banner reports what the server says. */
import { useCallback, useRef, useState } from 'react';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { failureText } from './failureText';

/** False when the builder threw; nothing was sent then. */
export type Put = (build: () => BuiltOp) => boolean;

/** `put` keeps its identity. `error` stays until the caller clears it. */
export function usePut({ send }: Pick<SpaceHandle, 'send'>) {
  const [error, setError] = useState<string>();
  const latest = useRef(send);
  latest.current = send;
  const put = useCallback<Put>((build) => {
    const fail = (reason: unknown) => setError(failureText(reason));
    try {
      latest.current(build().op).catch(fail);
      return true;
    } catch (reason) {
      fail(reason);
      return false;
    }
  }, []);
  return { put, error, setError };
}

/** Builds an operation and sends it without waiting. The sync banner reports what the server says. */
import { useCallback, useRef, useState } from 'react';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { failureText } from './failureText';

/** False when the builder threw; nothing was sent then. */
export type Put = (build: () => BuiltOp) => boolean;

/**
 * `put` keeps its identity. `error` stays until the caller clears it. `rejectionText` describes an
 * operation that fails after it was built.
 */
export function usePut({ send }: Pick<SpaceHandle, 'send'>, rejectionText = failureText) {
  const [error, setError] = useState<string>();
  const latest = useRef({ send, rejectionText });
  latest.current = { send, rejectionText };
  const put = useCallback<Put>((build) => {
    try {
      latest.current
        .send(build().op)
        .catch((reason) => setError(latest.current.rejectionText(reason)));
      return true;
    } catch (reason) {
      setError(failureText(reason));
      return false;
    }
  }, []);
  return { put, error, setError };
}

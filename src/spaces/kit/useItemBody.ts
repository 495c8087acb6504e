/**
 * The state of a body that lists items, creates one and opens one, as forms and draws do. All of
 * its screens send through one function and share one error text.
 */
import { useState } from 'react';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import { type Put, usePut } from './usePut';

/** `failedKey` names the text for an operation that fails after it was handed to the space. */
export function useItemBody(space: Pick<SpaceHandle, 'send'>, failedKey: TextKey) {
  const [openId, open] = useState<string>();
  const [isCreating, setCreating] = useState(false);
  const { put, error, setError } = usePut(space, () => t(failedKey));

  const send: Put = (build) => {
    setError(undefined);
    return put(build);
  };

  /** The new item opens at once, because the state includes unconfirmed operations. */
  const create = (build: () => BuiltOp) =>
    send(() => {
      const built = build();
      setCreating(false);
      open(built.id);
      return built;
    });

  function showList() {
    open(undefined);
    setCreating(false);
    setError(undefined);
  }

  const startCreating = () => setCreating(true);
  return { openId, isCreating, error, send, open, startCreating, create, showList };
}

/** Gives the earlier object while the content stays the same, so that what gets it can skip a render. */
import { useRef } from 'react';
import { isSame } from '#/engine/sync/sameRecord';

export function useStable<V>(value: V): V {
  const kept = useRef(value);
  if (!isSame(kept.current, value)) kept.current = value;
  return kept.current;
}

/**
 * Gives earlier objects while their content stays the same, so that what gets them can skip a render.
 * The content must be plain records and lists: two Maps would always count as the same.
 */
import { useMemo, useRef } from 'react';
import { isSame, reuseUnchanged } from '#/base/sameRecord';

export function useStable<V>(value: V): V {
  const kept = useRef(value);
  if (!isSame(kept.current, value)) kept.current = value;
  return kept.current;
}

/** Replaces only the rows whose own content has changed. */
export function useStableRows<Row extends { id: string }>(rows: readonly Row[]): readonly Row[] {
  const kept = useRef<readonly Row[]>([]);
  return useMemo(() => {
    kept.current = reuseUnchanged(new Map(kept.current.map((row) => [row.id, row])), rows);
    return kept.current;
  }, [rows]);
}

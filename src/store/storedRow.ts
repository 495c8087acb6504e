/** A row's JSON text, which holds a message or, sealed under its chat's key, stands in for one. */
import type { SealedRow, StoredRow } from './types';

export const isSealedRow = (row: StoredRow): row is SealedRow =>
  'qmSealed' in row && !!row.qmSealed;

/** Null for text that was overwritten and is waiting to be deleted. */
export function parseRow(json: string): StoredRow | null {
  try {
    const row = JSON.parse(json);
    return typeof row === 'object' ? row : null;
  } catch {
    return null;
  }
}

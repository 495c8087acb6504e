/**
 * Parses a stored row's JSON, which is either a message or a message encrypted with its chat's key.
 */
import { parseJson } from '#/base/json';
import type { SealedRow, StoredRow } from './types';

export const isSealedRow = (row: StoredRow): row is SealedRow =>
  'qmSealed' in row && !!row.qmSealed;

/** Null for text that was overwritten and is waiting to be deleted. */
export function parseRow(json: string): StoredRow | null {
  const row = parseJson(json);
  return typeof row === 'object' ? (row as StoredRow | null) : null;
}

/**
 * Parses a stored row's JSON, which is either a message or a message encrypted with its chat's key.
 */
import type { ChatId } from '#/base/ids';
import { parseRecord } from '#/base/json';
import { checkedMessage } from '#/model/checks/messages';
import type { SealedRow, StoredRow } from './types';

export const isSealedRow = (row: StoredRow): row is SealedRow =>
  'qmSealed' in row && !!row.qmSealed;

/** Null for text that was overwritten and is waiting to be deleted. */
export function parseRow(json: string, chatId: ChatId): StoredRow | null {
  const row = parseRecord(json) as StoredRow | undefined;
  if (!row || isSealedRow(row)) return row ?? null;
  return checkedMessage(row, chatId) ?? null;
}

/**
 * Search over the rows as they are stored. The database narrows the rows down by their JSON text;
 * what really matches is decided on the message itself.
 */

import { matchesQuery, searchableText } from '#/model/messages/searchableText';
import type { KeptMessage } from '#/model/records';
import type { Db } from '#/platform/sql.types';
import { isSealedRow, parseRow } from './storedRow';
import type { StoreHit } from './types';

/** Rows looked at for each hit wanted. */
const CANDIDATES_PER_HIT = 4;

const jsonForm = (text: string) => JSON.stringify(text).slice(1, -1);
const likePattern = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`;

export const isHit = (msg: KeptMessage, query: string): boolean =>
  !msg.deleted &&
  msg.kind !== 'system' &&
  msg.kind !== 'op' &&
  matchesQuery(searchableText(msg), query);

export async function searchRows(db: Db, query: string, limit: number): Promise<StoreHit[]> {
  const text = jsonForm(query.trim());
  // Captions of encrypted files are JSON within JSON; most texts look the same in both.
  const patterns = [...new Set([likePattern(text), likePattern(jsonForm(text))])];
  const condition = patterns.map(() => "json LIKE ? ESCAPE '\\'").join(' OR ');
  // Short queries match the ciphertext of encrypted rows, which would use up the candidates.
  const rows = await db.all<{ chat_id: string; json: string }>(
    `SELECT chat_id, json FROM messages WHERE (${condition}) AND instr(json, '"qmSealed":') = 0
      ORDER BY created_at DESC LIMIT ?`,
    [...patterns, CANDIDATES_PER_HIT * limit],
  );
  const hits: StoreHit[] = [];
  for (const { chat_id: chatId, json } of rows) {
    if (hits.length >= limit) break;
    const msg = parseRow(json, chatId);
    if (msg && !isSealedRow(msg) && isHit(msg, query)) hits.push({ chatId, msg });
  }
  return hits;
}

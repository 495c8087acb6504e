/**
 * What a share consists of: a list of lines, sealed like a file, and an envelope with that file's
 * key, sealed end to end for each device of the recipient.
 */

import { isSeq, isText, timeOf } from '#/backup/outsideData';
import type { ChatId, UserId } from '#/base/ids';
import { isRecord } from '#/base/json';
import type { HistoryLine } from '#/engine/history/sharedHistory';

export const GROUP_HISTORY_COUNTS = [25, 50, 100] as const;
export const MAX_LINES = 100;
export const MAX_LENGTH = { text: 8000, file: 200, name: 100, senderId: 200 };

/** It names the chat and both people, so that the server can't pass a share off as another one. */
export interface HistoryKeyEnvelope {
  v: 1;
  key: string;
  chat: ChatId;
  from: UserId;
  to: UserId;
}

/** Checks a line that another member's device wrote. */
export function asMessage(value: unknown): HistoryLine | undefined {
  if (!isRecord(value)) return undefined;
  const { seq, senderId, name, createdAt, text, file = '' } = value;
  const isValid =
    isSeq(seq) &&
    isText(senderId, MAX_LENGTH.senderId) &&
    isText(name, MAX_LENGTH.name) &&
    typeof createdAt === 'string' &&
    !Number.isNaN(timeOf(createdAt)) &&
    isText(text, MAX_LENGTH.text) &&
    isText(file, MAX_LENGTH.file);
  return isValid ? { seq, senderId, name, createdAt, text, ...(file && { file }) } : undefined;
}

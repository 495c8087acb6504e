/** Which messages go into a backup, and which of a file's rows may come back into the store. */

import { isSeq, isText, timeOf } from '#/backup/outsideData';
import { isRecord } from '#/base/json';
import { retentionMs } from '#/model/chats/retention';
import type { Conversation, KeptMessage } from '#/model/records';

/** An encrypted message that was never opened on this device. */
export const isLocked = ({ enc, secure, deleted }: KeptMessage) => !!enc && !secure && !deleted;

export const belongsInBackup = (row: KeptMessage) => !row.control && !row.deleted && !isLocked(row);

/** Leaves out the fields that mean something only on this device. */
export function portable(row: KeptMessage): KeptMessage {
  const {
    sealed: _sealed,
    sealedErr: _error,
    fromDevice: _device,
    control: _control,
    ...rest
  } = row;
  return rest;
}

const KINDS: unknown[] = ['text', 'image', 'file', 'audio', 'system'];
const FLAGS = ['forwarded', 'edited', 'enc', 'secure'];
const MAX_CLOCK_SKEW_MS = 300_000;

const isId = (value: unknown) => isText(value, 200);
const isIdList = (value: unknown) => Array.isArray(value) && value.every(isId);

const isMedia = (value: unknown) =>
  isRecord(value) &&
  isId(value.id) &&
  isText(value.name, 1000) &&
  isText(value.mime, 200) &&
  Number.isFinite(value.size);

const isReactions = (value: unknown) =>
  isRecord(value) &&
  Object.entries(value).every(([emoji, userIds]) => emoji.length <= 32 && isIdList(userIds));

const OPTIONAL_FIELDS = Object.entries({
  replyTo: isId,
  media: isMedia,
  reactions: isReactions,
  unopened: isIdList,
});

export type FileRow = Omit<KeptMessage, 'conversationId'>;

/** Rebuilds a row from the fields that are known and valid. Undefined when it breaks a rule. */
export function fromFile(row: unknown, now: number): FileRow | undefined {
  if (!isRecord(row)) return undefined;
  const { id, seq, senderId, kind, body, createdAt } = row;
  const isValid =
    isId(id) &&
    id !== '' &&
    isSeq(seq) &&
    isId(senderId) &&
    KINDS.includes(kind) &&
    isText(body, 100_000) &&
    timeOf(createdAt) <= now + MAX_CLOCK_SKEW_MS;
  if (!isValid) return undefined;

  const rebuilt: Record<string, unknown> = { id, seq, senderId, kind, body, createdAt };
  for (const [name, isAllowed] of OPTIONAL_FIELDS) {
    if (row[name] === undefined || row[name] === null) continue;
    if (!isAllowed(row[name])) return undefined;
    rebuilt[name] = row[name];
  }
  if (isRecord(row.media)) {
    const { id, name, mime, size } = row.media;
    rebuilt.media = { id, name, mime, size };
  }
  for (const flag of FLAGS) if (row[flag] === true) rebuilt[flag] = true;
  return rebuilt as FileRow;
}

/**
 * A restore must not undo a clear or auto-delete. The device's clock can be set back, so a chat with
 * auto-delete gets nothing while the server's time is unknown.
 */
export function mayRestore(row: FileRow, chat: Conversation, serverNow: number | null): boolean {
  if (row.seq > (chat.lastSeq ?? Infinity) || row.seq <= (chat.clearedSeq ?? 0)) return false;
  const keptMs = retentionMs(chat);
  return keptMs <= 0 || (serverNow !== null && timeOf(row.createdAt) >= serverNow - keptMs);
}

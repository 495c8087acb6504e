/**
 * Messages that were pulled from the server and are not acknowledged yet. They are opened and stored
 * in parts, and over several chats in the order of sending: a device uses one sequence of keys for
 * all its chats, and only a limited number of keys may be skipped. Once they are stored, they stay
 * here until their attachments are stored as well.
 */
import type { Conversation, KeptMessage } from '#/model/records';

/** They are written in one transaction, for which all other writes wait. */
const PART_MESSAGES = 300;

export interface Attachment {
  message: KeptMessage;
  /** The message before it; without its attachment the chat is acknowledged up to here. */
  before?: number;
}

export interface PulledChat {
  /** The chat when it was pulled. */
  readonly chat: Conversation;
  /** Not stored yet, oldest first. */
  readonly rows: KeptMessage[];
  /** Up to here the server can be told that this device has the messages. */
  readonly top?: number;
  /** Of stored messages, oldest first; not downloaded yet. */
  readonly attachments: Attachment[];
  /** The last message that was stored. */
  lastStored?: number;
  /** The server knows that this device has everything up to here. */
  acknowledged?: number;
}

/** Whether what was pulled before is still valid, so that only newer messages must be pulled. */
export const isContinued = ({ chat }: PulledChat, now: Conversation): boolean =>
  chat.refetch === now.refetch && chat.clearedSeq === now.clearedSeq;

/** Up to here, all messages have been pulled. */
export const pulledThrough = ({ chat, top = 0 }: PulledChat): number => Math.max(chat.lastSeq, top);

/** Up to here, all messages are stored, though their attachments may be missing. */
export const storedUpTo = (pulled: PulledChat): number =>
  pulled.rows[0] ? pulled.rows[0].seq - 1 : pulledThrough(pulled);

/** Adds newly pulled messages to those that were pulled `before`. */
export function pulledChat(
  chat: Conversation,
  pulled: readonly KeptMessage[],
  before?: PulledChat,
): PulledChat {
  const rows = pulled.toSorted((a, b) => a.seq - b.seq);
  // The server also waits for this if there was nothing to pull again.
  const end = chat.refetch ? chat.lastSeq : undefined;
  if (!before) return { chat, rows, top: rows.at(-1)?.seq ?? end, attachments: [] };
  const added = rows.filter(({ seq }) => seq > pulledThrough(before));
  const top = added.at(-1)?.seq ?? before.top;
  return { ...before, chat, rows: [...before.rows, ...added], top };
}

/** How many messages of each chat are in the next part; empty when all are stored. */
export function nextPart<Chat extends Pick<PulledChat, 'rows'>>(
  chats: readonly Chat[],
): Map<Chat, number> {
  const part = new Map<Chat, number>();
  for (let size = 0; size < PART_MESSAGES; size++) {
    let first: { chat: Chat; row: KeptMessage } | undefined;
    for (const chat of chats) {
      const row = chat.rows[part.get(chat) ?? 0];
      if (row && (!first || row.createdAt < first.row.createdAt)) first = { chat, row };
    }
    if (!first) break;
    part.set(first.chat, (part.get(first.chat) ?? 0) + 1);
  }
  return part;
}

/**
 * Messages that were pulled from the server and are not acknowledged yet. They are opened and stored
 * in parts, and over several chats in the order of sending: a device uses one sequence of keys for
 * all its chats, and only a limited number of keys may be skipped.
 */
import type { Conversation, KeptMessage } from '#/model/records';

/** They are written in one transaction, for which all other writes wait. */
const PART_MESSAGES = 300;

interface Attachment {
  message: KeptMessage;
  /** The message before it; without its attachment the chat is acknowledged up to here. */
  before?: number;
}

export interface PulledChat {
  /** The chat when it was pulled. */
  readonly chat: Conversation;
  /** Not stored yet, oldest first. */
  readonly rows: KeptMessage[];
  /** The newest pulled message. */
  readonly top?: number;
  /** Of stored messages; not downloaded yet. */
  readonly attachments: Attachment[];
  /** The last message that was stored. */
  lastStored?: number;
  /** A message or a reaction was stored. */
  hasNews: boolean;
}

/** Whether a pull now would bring the same messages. */
export const isSamePull = ({ chat }: PulledChat, now: Conversation): boolean =>
  chat.lastSeq === now.lastSeq &&
  chat.refetch === now.refetch &&
  chat.clearedSeq === now.clearedSeq;

export function pulledChat(chat: Conversation, pulled: readonly KeptMessage[]): PulledChat {
  const rows = pulled.toSorted((a, b) => a.seq - b.seq);
  return { chat, rows, top: rows.at(-1)?.seq, attachments: [], hasNews: false };
}

/** How many messages of each chat are in the next part; empty when all are stored. */
export function nextPart(chats: readonly PulledChat[]): Map<PulledChat, number> {
  const part = new Map<PulledChat, number>();
  for (let size = 0; size < PART_MESSAGES; size++) {
    let first: { chat: PulledChat; row: KeptMessage } | undefined;
    for (const chat of chats) {
      const row = chat.rows[part.get(chat) ?? 0];
      if (row && (!first || row.createdAt < first.row.createdAt)) first = { chat, row };
    }
    if (!first) break;
    part.set(first.chat, (part.get(first.chat) ?? 0) + 1);
  }
  return part;
}

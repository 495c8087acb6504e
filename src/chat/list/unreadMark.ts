/**
 * Where the unread divider of an opened conversation goes and which number it shows. The mark is
 * fixed when the chat opens; messages that arrive later never count as unread.
 */
import type { ChatId, MessageId } from '#/base/ids';
import type { ChatRow, MessageRow } from '#/model/records';

export interface UnreadMark {
  id: ChatId;
  /** The chat's own unread count, or 0 when the mark was made from the read position. */
  count: number;
  /** The last message that was read. Undefined when messages have no sequence numbers. */
  readSeq?: number;
  /** In place of `readSeq`: the first unread message. */
  firstId?: MessageId;
  /** The newest message at opening. */
  upTo?: number;
  /** The count before the chat was opened, which may count messages that are not loaded. */
  serverCount?: number;
}

export interface UnreadDivider {
  /** The message below the divider; without one there is no divider. */
  id?: MessageId;
  count: number;
}

type MarkedChat = Pick<ChatRow, 'id' | 'unread' | 'readSeq' | 'type' | 'admins' | 'messages'>;

export const NO_DIVIDER: UnreadDivider = { count: 0 };

export const highestSeq = (messages: readonly MessageRow[]) =>
  messages.reduce((highest, { seq = 0 }) => Math.max(highest, seq), 0);

export function unreadMarkAt(chat: MarkedChat): UnreadMark | undefined {
  const { id, unread: count, readSeq, messages } = chat;
  if (count <= 0 || messages.length === 0) return undefined;
  const top = highestSeq(messages);
  if (top > 0) {
    const isKnown = readSeq !== undefined && readSeq < top;
    return { id, count, readSeq: isKnown ? readSeq : top - count };
  }
  return { id, count, firstId: messages.at(-Math.min(count, messages.length))!.id };
}

/** `seenSeq`: the newest message that this phone has shown before. */
export function unreadMarkOnPhone(
  chat: MarkedChat,
  seenSeq = 0,
  unreadAtOpen = 0,
): UnreadMark | undefined {
  const upTo = highestSeq(chat.messages);
  if (chat.unread > 0) {
    const mark = unreadMarkAt(chat);
    return mark && upTo > 0 ? { ...mark, upTo } : mark;
  }
  if (chat.readSeq === undefined) return undefined;
  // Only admins post in a channel, so nothing in it is unread for them.
  if (chat.type === 'channel' && chat.admins?.includes('me')) return undefined;
  const readSeq = Math.max(chat.readSeq, seenSeq);
  if (upTo <= readSeq) return undefined;
  const isTrusted = Number.isFinite(unreadAtOpen) && seenSeq <= chat.readSeq;
  const serverCount = isTrusted ? Math.floor(unreadAtOpen) : 0;
  return { id: chat.id, count: 0, readSeq, upTo, ...(serverCount > 0 && { serverCount }) };
}

function isUnread({ seq, from }: MessageRow, { readSeq = 0, upTo = Infinity }: UnreadMark) {
  return seq !== undefined && seq > readSeq && seq <= upTo && from !== 'me';
}

export const firstUnreadId = (messages: readonly MessageRow[], mark: UnreadMark) =>
  mark.readSeq === undefined ? mark.firstId : messages.find((m) => isUnread(m, mark))?.id;

/** Whether the loaded history goes back far enough to hold the first unread message. */
export function reachesReadMark(chat: Pick<ChatRow, 'hasOlder' | 'messages'>, mark?: UnreadMark) {
  const readSeq = mark?.readSeq;
  if (readSeq === undefined || !chat.hasOlder) return true;
  return chat.messages.some(({ seq }) => seq !== undefined && seq <= readSeq + 1);
}

export function unreadShown(messages: readonly MessageRow[], mark?: UnreadMark): UnreadDivider {
  if (!mark) return NO_DIVIDER;
  const shown = messages.filter((m) => !m.op);
  const id = firstUnreadId(shown, mark);
  if (!id) return NO_DIVIDER;
  if (mark.readSeq === undefined) return { id, count: mark.count };
  const loaded = shown.filter((m) => isUnread(m, mark) && m.kind !== 'system').length;
  if (mark.count <= 0 && loaded === 0) return NO_DIVIDER;
  return { id, count: Math.max(mark.count, loaded, mark.serverCount ?? 0) };
}

/**
 * Reporting a person or a message to the server's operator: what can be reported, and what is sent.
 */

import type { ChatId, MessageId, UserId } from '#/base/ids';
import { isShare, shareCopyText } from '#/model/bodies/shareBody';
import type { ChatRow, MessageRow } from '#/model/records';
import { cut } from '#/model/text/cleanText';

/** In the order offered. */
export const REPORT_REASONS = ['spam', 'abuse', 'scam', 'illegal', 'other'] as const;
export type ReportReason = (typeof REPORT_REASONS)[number];

export const REPORT_NOTE_MAX = 1000;
/**
 * Applies to the text after it is derived from a poll or other share, so the limit covers what is
 * really sent.
 */
const MAX_TEXT = 4000;

/**
 * Both kinds of report share this shape: with `message` set it concerns that message, without it
 * the person alone.
 */
export interface ReportTarget {
  userId: UserId;
  /** As the sheet shows it. */
  name: string;
  conversationId: ChatId;
  message?: MessageRow;
}

/**
 * `text` is present exactly when `includeMessage` is true. A `messageId` can be present without
 * it, when the message is named but its content held back.
 */
export interface ReportBody {
  userId: UserId;
  conversationId: ChatId;
  messageId?: MessageId;
  reason: ReportReason;
  note: string;
  includeMessage: boolean;
  text?: string;
}

export const reportReasonKey = (reason: ReportReason) => `shared.report.reason.${reason}` as const;

/**
 * Takes the first member of a live private chat as the person reported. Groups, chats that are not
 * live and an empty member list give undefined.
 */
export function reportPerson(chat: ChatRow): ReportTarget | undefined {
  const userId = chat.live && chat.type === 'private' ? chat.memberIds[0] : undefined;
  return userId ? { userId, name: chat.name, conversationId: chat.id } : undefined;
}

/**
 * The user's own messages and system messages are excluded, as are deleted ones and those with
 * `op` set.
 */
export const canReport = (chat: ChatRow, message: MessageRow) =>
  Boolean(chat.live && !message.op && !message.deleted) &&
  message.from !== 'me' &&
  message.kind !== 'system';

export const reportMessage = (
  chat: ChatRow,
  message: MessageRow,
  name: string,
): ReportTarget | undefined =>
  canReport(chat, message)
    ? { userId: message.from, name, conversationId: chat.id, message }
    : undefined;

/** What was encrypted leaves this device only when the user says so. */
export const reportIncludeByDefault = (message: MessageRow) => !message.secure && !message.locked;

export function reportBody(
  { userId, conversationId, message }: ReportTarget,
  reason: ReportReason,
  note: string,
  isIncluded: boolean,
): ReportBody {
  // A locked message never has its text sent, whatever the switch says. A report on a person has
  // no message, so `includeMessage` becomes false there even if `isIncluded` is true.
  const included = isIncluded && !message?.locked ? message : undefined;
  return {
    userId,
    conversationId,
    ...(message && { messageId: message.id }),
    reason,
    note: cut(note.trim(), REPORT_NOTE_MAX),
    includeMessage: included !== undefined,
    ...(included && { text: cut(reportedText(included), MAX_TEXT) }),
  };
}

/**
 * Falls through on empty strings: the copy text of a share, else the message's text, else its file
 * name. A file sent without a caption is thus reported as `a.pdf`.
 */
function reportedText(message: MessageRow): string {
  const { text, fileName = '' } = message;
  return (isShare(message) && shareCopyText(text)) || text || fileName;
}

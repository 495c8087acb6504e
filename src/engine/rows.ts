/**
 * Pure updates of chat rows and their messages. Each returns the same object if nothing changed,
 * because screens and the sync pass compare by identity.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { dayLabel, hhmm, todayLabel } from '#/model/messages/dayLabels';
import type { ChatRow, MessageRow } from '#/model/records';

/** Replaces one element; the same list when `change` returns the same element. */
function replaced<T>(list: T[], at: number, change: (element: T) => T): T[] {
  const old = list[at];
  if (old === undefined) return list;
  const element = change(old);
  return element === old ? list : list.with(at, element);
}

export const withRow = (rows: ChatRow[], chatId: ChatId, change: (row: ChatRow) => ChatRow) =>
  replaced(
    rows,
    rows.findIndex((row) => row.id === chatId),
    change,
  );

export function withMessages(row: ChatRow, messages: MessageRow[]): ChatRow {
  return messages === row.messages ? row : { ...row, messages };
}

export function withMessage(
  row: ChatRow,
  id: MessageId,
  change: (message: MessageRow) => MessageRow,
) {
  const at = row.messages.findIndex((message) => message.id === id);
  return withMessages(row, replaced(row.messages, at, change));
}

/** The same array when every element stayed the same object. */
export function mapKeeping<T>(list: T[], change: (element: T) => T): T[] {
  let changed = false;
  const next = list.map((element) => {
    const result = change(element);
    if (result !== element) changed = true;
    return result;
  });
  return changed ? next : list;
}

/** An own message whose sending has not ended. The server may have it already. */
export const isSendingOrFailed = ({ from, status }: MessageRow) =>
  from === 'me' && (status === 'sending' || status === 'failed');

/** An own message that the server has not accepted yet. */
export const isAwaitingServer = (message: MessageRow) =>
  message.seq === undefined && isSendingOrFailed(message);

const placeOf = (message: MessageRow) =>
  message.seq ??
  (message.afterSeq === undefined ? Number.POSITIVE_INFINITY : message.afterSeq + 0.5);

const byPlace = (a: MessageRow, b: MessageRow) => {
  const [left, right] = [placeOf(a), placeOf(b)];
  return left === right ? 0 : left - right;
};

/** Sorts by sequence number. An unsent message follows the message that it was written after. */
export function inOrder(messages: MessageRow[]): MessageRow[] {
  const sorted = messages.every(
    (message, at) => at === 0 || byPlace(messages[at - 1]!, message) <= 0,
  );
  return sorted ? messages : messages.toSorted(byPlace);
}

/** Unsent messages that were written after an accepted one move behind it. */
export function followSent(
  messages: MessageRow[],
  newSeqOf: (message: MessageRow) => number | undefined,
): MessageRow[] {
  let mark = 0;
  return mapKeeping(messages, (message) => {
    const seq = message.seq === undefined ? newSeqOf(message) : undefined;
    if (seq !== undefined) {
      mark = Math.max(mark, seq);
      return message;
    }
    const behind =
      mark > 0 &&
      message.from === 'me' &&
      message.seq === undefined &&
      message.afterSeq !== undefined;
    return behind && message.afterSeq! < mark ? { ...message, afterSeq: mark } : message;
  });
}

/** The `afterSeq` that puts a new message after all those shown. */
export function placeAfter(messages: MessageRow[], afterSeq?: number): number | undefined {
  let place = afterSeq;
  for (const message of messages) {
    const seq = message.seq ?? message.afterSeq;
    if (seq !== undefined && (place === undefined || seq > place)) place = seq;
  }
  return place;
}

/** If the last message is unsent, the chat list shows its time. */
export function withPreviewTime(row: ChatRow): ChatRow {
  const last = row.messages.at(-1);
  if (!last || !isAwaitingServer(last)) return row;
  const listTime = last.day && last.day !== todayLabel() ? last.day : last.time;
  return listTime === row.listTime ? row : { ...row, listTime };
}

/** A chat that was cleared on this device keeps the list position of its newest message. */
export function withClearedActivity(row: ChatRow, clearedAt?: string): ChatRow {
  const activity = clearedAt === undefined ? Number.NaN : Date.parse(clearedAt);
  if (!(activity > row.activity)) return row;
  const date = new Date(activity);
  const day = dayLabel(date);
  return { ...row, activity, listTime: day === todayLabel() ? hhmm(date) : day };
}

const KEPT_ON_REOPEN = 40;

/** Trims the row of a reopened chat and marks its history as not loaded. */
export function unloadedChat(row: ChatRow): ChatRow {
  let surplus =
    row.messages.filter((message) => !isAwaitingServer(message)).length - KEPT_ON_REOPEN;
  const messages = row.messages.filter((message) => isAwaitingServer(message) || surplus-- <= 0);
  return { ...row, messages, loadedSeq: 0, hasOlder: false };
}

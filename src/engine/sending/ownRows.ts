/** The rows that show the user's own messages while they are being sent. */
import type { ChatId, MessageId } from '#/base/ids';
import {
  followSent,
  inOrder,
  isSendingOrFailed,
  mapKeeping,
  placeAfter,
  withMessage,
  withMessages,
} from '#/engine/rows';
import type { Engine } from '#/engine/types';
import type { ChatRow, MessageRow, MessageStatus } from '#/model/records';

export const lastSeqOf = ({ state }: Engine, chatId: ChatId): number | undefined =>
  (state.knownChats.get(chatId) ?? state.restoredChats.get(chatId))?.lastSeq;

/** Adds a new own row after all rows that are shown, and moves the chat to the top of the list. */
export function showOwn(engine: Engine, chatId: ChatId, row: MessageRow): void {
  engine.changeChat(chatId, (chat) => {
    const others = chat.messages.filter(({ id }) => id !== row.id);
    const placed = { ...row, afterSeq: placeAfter(others, lastSeqOf(engine, chatId)) };
    const messages = inOrder([...others, placed]);
    return { ...chat, messages, activity: Date.now(), listTime: row.time };
  });
}

/** Leaves rows unchanged that show their message as sent, because the server has it already. */
export function setSendStatus(
  engine: Engine,
  chatId: ChatId,
  ids: readonly MessageId[],
  status: Extract<MessageStatus, 'sending' | 'failed'>,
  rejected?: true,
): void {
  if (ids.length === 0) return;
  const change = (row: MessageRow): MessageRow => {
    const isDone = row.status === status && row.rejected === rejected;
    if (isDone || !ids.includes(row.id) || !isSendingOrFailed(row)) return row;
    const { rejected: _, ...rest } = row;
    return rejected ? { ...rest, status, rejected } : { ...rest, status };
  };
  engine.changeChat(chatId, (row) => withMessages(row, mapKeeping(row.messages, change)));
}

/** Puts the message and the chat's place back into a row that was made from older records. */
function withSent(row: ChatRow, sent: MessageRow, at: Pick<ChatRow, 'activity' | 'listTime'>) {
  const shown = row.messages.find(({ id }) => id === sent.id);
  const others = row.messages.filter((message) => message !== shown);
  // The server's copy of a sealed message has no text.
  const isLacking = !shown || shown.locked;
  const whole = isLacking ? withMessages(row, inOrder([...others, sent])) : row;
  return whole.activity < at.activity ? { ...whole, ...at } : whole;
}

export function markSent(engine: Engine, chatId: ChatId, id: MessageId, seq: number): void {
  let shown: { sent: MessageRow; activity: number; listTime: string } | undefined;
  engine.changeChat(chatId, (chat) => {
    const followed = followSent(chat.messages, (row) => (row.id === id ? seq : undefined));
    const next = withMessage(withMessages(chat, followed), id, ({ rejected: _, ...row }) => {
      const status = row.status === 'read' ? 'read' : 'sent';
      const sent: MessageRow = { ...row, status, seq: seq ?? row.seq };
      shown = { sent, activity: chat.activity, listTime: chat.listTime };
      return sent;
    });
    return withMessages(next, inOrder(next.messages));
  });
  if (!shown) return;
  const { sent, ...at } = shown;
  engine.showChange(`${id}/sent`, chatId, (row) => withSent(row, sent, at)).answered();
}

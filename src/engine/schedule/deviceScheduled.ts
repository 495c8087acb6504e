/** Adds the messages scheduled on this device to the server's count in a chat's row. */

import type { DeviceScheduleEntry } from '#/engine/queues.types';
import type { ChatRow, Conversation } from '#/model/records';

export function withDeviceScheduled(
  row: ChatRow,
  chat: Conversation | undefined,
  entries: readonly DeviceScheduleEntry[],
): ChatRow {
  if (!chat?.e2ee) return row;
  const own = entries.filter(({ chatId }) => chatId === row.id);
  const scheduled = (chat.scheduled ?? 0) + own.length || undefined;
  const scheduleFailed = chat.scheduleFailed || own.some(({ failed }) => failed) || undefined;
  if (row.scheduled === scheduled && row.scheduleFailed === scheduleFailed) return row;
  return { ...row, scheduled, scheduleFailed };
}

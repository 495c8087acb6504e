/** Minimal message and chat rows for tests, with any field overridable. */
import type { ChatRow, MessageRow } from '#/model/records';

export const message = (id: string, more: Partial<MessageRow> = {}): MessageRow => ({
  id,
  from: 'u1',
  kind: 'text',
  text: id,
  day: 'Today',
  time: '09:00',
  seq: 1,
  ...more,
});

export const chat = (more: Partial<ChatRow> = {}) =>
  ({ id: 'c1', name: 'Ann', type: 'private', live: true, memberIds: ['u1'], ...more }) as ChatRow;

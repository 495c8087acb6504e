/** Minimal server records for tests, with any field overridable. */
import { toMessage } from '#/model/messages/messageRow';
import type { Conversation, ConversationMember, KeptMessage } from '#/model/records';

/**
 * Months count from 0, so this is noon on 20 May 2025, local time.
 */
export const NOW = new Date(2025, 4, 20, 12, 0);

export const member = (
  userId: string,
  more: Partial<ConversationMember> = {},
): ConversationMember => ({
  userId,
  name: `Name ${userId}`,
  role: 'member',
  lastReadSeq: 0,
  ...more,
});

/**
 * Overrides replace whole fields: passing `members` drops both default members instead of adding
 * to them.
 */
export const chat = (more: Partial<Conversation> = {}): Conversation => ({
  id: 'c1',
  kind: 'group',
  title: 'Team',
  createdAt: new Date(2025, 4, 1).toISOString(),
  lastSeq: 1,
  unread: 0,
  rev: 1,
  members: [member('u0'), member('u1')],
  ...more,
});

/**
 * Sent at 09:05 local time on the day of `NOW`, just under three hours before it.
 */
export const message = (more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: 'm1',
  conversationId: 'c1',
  senderId: 'u1',
  kind: 'text',
  body: 'hi',
  createdAt: new Date(2025, 4, 20, 9, 5).toISOString(),
  seq: 7,
  ...more,
});

/**
 * The default sender is 'u1', so the sender differs from the 'u0' given here unless `more` sets
 * `senderId`.
 */
export const row = (more: Partial<KeptMessage>, conversation?: Conversation) =>
  toMessage(message(more), 'u0', conversation);

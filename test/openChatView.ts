/** A conversation's logic without its screen, for the unit tests of `src/chat`. */
import { afterEach, beforeEach, vi } from 'vitest';
import { createChatView } from '#/chat/chatView';
import { forgetSeenMarks } from '#/chat/list/seenMarks';
import { refusingCommands } from '#/chat/refusingCommands';
import type { ChatScreenProps } from '#/chat/types';
import type { ScheduleApi } from '#/engine/liveChats.types';
import { drafts } from '#/model/chats/drafts';
import type { ChatRow, MessageRow } from '#/model/records';
import { chatApi } from '#/net/clients';

export const message: MessageRow = {
  id: 'm1',
  from: 'me',
  kind: 'text',
  text: 'Hello',
  day: 'Today',
  time: '09:00',
  seq: 7,
  status: 'sent',
};
export const chat = {
  id: 'c',
  name: 'Sari',
  type: 'private',
  live: true,
  unread: 0,
  memberIds: ['p1'],
  messages: [message],
} as unknown as ChatRow;

export const group = { ...chat, type: 'group' as const };

export function open(more: Partial<ChatScreenProps> = {}) {
  const props = {
    ...refusingCommands('Refused'),
    chat,
    inCall: false,
    isStarred: () => false,
    forwardTo: [],
    pollApi: chatApi,
    scheduleApi: {} as ScheduleApi,
    onBack: vi.fn(),
    onJumped: vi.fn(),
    onSettingsOpened: vi.fn(),
    onReconnect: vi.fn(),
    onSend: vi.fn(() => true),
    onEdit: vi.fn(),
    onTyping: vi.fn(),
    onStopTyping: vi.fn(),
    ...more,
  };
  return { props, view: createChatView(props) };
}

/** Gives each test of the file fake timers, and no drafts or seen marks from the one before. */
export function isolateTests() {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => {
    drafts.clear();
    forgetSeenMarks();
    vi.useRealTimers();
  });
}

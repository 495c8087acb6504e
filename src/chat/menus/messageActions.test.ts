import { expect, test, vi } from 'vitest';
import type { ChatScreenProps } from '#/chat/types';
import type { MessageRow } from '#/model/records';
import { chat, group, message, open } from '#test/openChatView';
import { messageActions } from './messageActions';

const received = { ...message, from: 'sari' };
const all = {
  onDelete: vi.fn(),
  onDeleteForEveryone: vi.fn(),
  onDiscard: vi.fn(),
  onForward: vi.fn(),
  onPin: vi.fn(),
  onRetry: vi.fn(),
};
const ALWAYS = ['Reply', 'Copy text', 'Select text'];

test.each<[string, Partial<ChatScreenProps>, MessageRow, string[]]>([
  [
    'an own message',
    all,
    message,
    [
      'Reply',
      'Edit',
      'Copy text',
      'Select text',
      'Forward',
      'Select',
      'Pin',
      'Delete for everyone',
    ],
  ],
  ['a received one', all, received, [...ALWAYS, 'Forward', 'Select', 'Pin']],
  [
    'a received message in a chat stored on devices',
    { ...all, chat: { ...group, deviceOnly: true } },
    received,
    [...ALWAYS, 'Forward', 'Select', 'Delete from this device'],
  ],
  [
    'a protected chat',
    { ...all, chat: { ...chat, protect: { own: true, effective: true } } },
    { ...received, text: 'https://example.com' },
    ['Reply', 'Open link', 'Pin'],
  ],
  [
    'a message that was refused',
    all,
    { ...message, seq: undefined, status: 'failed', rejected: true },
    ['Copy text', 'Select text', 'Forward', 'Select', 'Discard message'],
  ],
  [
    'a frozen group, which has no composer',
    { ...all, chat: { ...group, frozen: true } },
    message,
    ['Copy text', 'Select text', 'Forward', 'Select', 'Pin', 'Delete for everyone'],
  ],
  ['a screen without callbacks', { onEdit: undefined }, message, ALWAYS],
])('the menu of %s', (_name, inputs, of, labels) => {
  const { view } = open(inputs);
  expect(messageActions(view, of).map(({ label }) => label)).toEqual(labels);
});

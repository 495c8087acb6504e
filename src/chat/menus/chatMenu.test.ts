import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChatView } from '#/chat/chatView';
import type { ChatScreenProps } from '#/chat/types';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import type { ChatRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { chatMenuActions } from './chatMenu';

const SETTINGS = 'Conversation settings';
const SEARCH = 'Search in this conversation';
const GALLERY = 'Media, files, and links';
const nothing = () => {};
const onBlock = vi.fn(async () => {});
const everything = {
  onProfile: nothing,
  onReport: nothing,
  settings: { onBlock } as Partial<ChatSettingsHandlers> as ChatSettingsHandlers,
  groupMenu: { onSpaces: nothing, onLeave: nothing },
};

const menuOf = (chat: Partial<ChatRow>, given: Partial<ChatScreenProps> = everything) => {
  const row = {
    messages: [],
    id: 'c',
    name: 'Sari',
    type: 'private',
    live: true,
    memberIds: ['p1'],
    ...chat,
  };
  return chatMenuActions(createChatView({ chat: row, ...given } as ChatScreenProps));
};

test.each<[string, string[], Partial<ChatRow>, Partial<ChatScreenProps>?]>([
  ['a direct chat', ['View profile', SEARCH, GALLERY, 'Mute', SETTINGS, 'Block', 'Report'], {}],
  [
    'a direct chat without its person',
    [SEARCH, GALLERY, 'Unmute', SETTINGS, 'Unblock'],
    { memberIds: [], muted: true, blocked: true },
  ],
  [
    'a group',
    ['Group info', SEARCH, GALLERY, 'Spaces', 'Mute', SETTINGS, 'Leave group'],
    { type: 'group' },
  ],
  ['a channel', ['Conversation info', SEARCH, GALLERY, 'Mute', SETTINGS], { type: 'channel' }],
  ['the demo', [SEARCH, GALLERY], { live: undefined }, {}],
])('the menu of %s', (_, labels, chat, given) => {
  expect(menuOf(chat, given).map(({ label }) => label)).toEqual(labels);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('blocking asks for confirmation and unblocking does not', async () => {
  const stop = dialogs.watch(() => {});
  const press = async (chat: Partial<ChatRow>, label: string) => {
    menuOf(chat)
      .find((action) => action.label === label)!
      .onPress();
    await vi.runAllTimersAsync();
  };
  for (const answer of [0, 1]) {
    await press({}, 'Block');
    const question = dialogs.first()!;
    expect(question.title).toBe('Block Sari?');
    expect(onBlock).not.toHaveBeenCalled();
    dialogs.close(question.id);
    question.buttons[answer]!.onPress?.();
    await vi.runAllTimersAsync();
  }
  expect(onBlock.mock.calls).toEqual([[true]]);
  await press({ blocked: true }, 'Unblock');
  expect(onBlock).toHaveBeenLastCalledWith(false);
  expect(dialogs.first()).toBeUndefined();
  stop();
});

/*
 * Checks which entries the conversation menu offers, and in which order, for several kinds of
 * chat, then follows blocking from the press to the handler. Both tests build the menu through
 * `menuOf`, which opens a view on a changed copy of the sample chat. `onBlock` is one mock shared
 * by the whole file and is not reset, so its call list grows across the presses. Timers are faked
 * because a menu action runs its step only after the menu has closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import type { ChatRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { chat, open } from '#test/openChatView';
import { chatMenuActions } from './chatMenu';

const SETTINGS = 'Conversation settings';
const SEARCH = 'Search in this conversation';
const GALLERY = 'Media, files, and links';
const onBlock = vi.fn(async () => {});
const settings = { onBlock } as Partial<ChatSettingsHandlers> as ChatSettingsHandlers;

/**
 * Tests for the key, not its value: `{ live: undefined }` also drops the settings handlers, which
 * removes Mute and the settings entry from the expected menu.
 */
const menuOf = (part: Partial<ChatRow>) =>
  chatMenuActions(
    open({ chat: { ...chat, ...part }, settings: 'live' in part ? undefined : settings }).view,
  );

test.each<[string, string[], Partial<ChatRow>]>([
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
  ['the demo', [SEARCH, GALLERY], { live: undefined }],
])('the menu of %s', (_, labels, part) => {
  expect(menuOf(part).map(({ label }) => label)).toEqual(labels);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('blocking asks for confirmation and unblocking does not', async () => {
  const stop = dialogs.watch(() => {});
  const press = async (chat: Partial<ChatRow>, label: string) => {
    menuOf(chat)
      .find((action) => action.label === label)!
      .onPress();
    // Runs the delayed step, so that the question is open, or the unblocking done, when `press`
    // resolves.
    await vi.runAllTimersAsync();
  };
  // Button 0 cancels and button 1 confirms. The check before the second answer also proves that
  // the first one blocked nothing.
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

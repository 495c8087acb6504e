/*
 * Tests which entries the menu of a chat row has, and what happens when they are pressed.
 * Navigation and dialogs are the real ones, while the engine's operations are mocks. `press` runs
 * an entry found by its label, and `answer` closes the first dialog and presses one of its
 * buttons, so a test goes through a confirmation step by step. Navigation and menu are made anew
 * before each test, but the chat store and the mocks are shared, so their calls add up across the
 * file.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createNavigation } from '#/app/account/navigation';
import { ApiError } from '#/base/errors';
import { createStore } from '#/base/store';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { createRowMenu } from './rowMenu';

/**
 * Without unread messages by default, so "Mark as read" appears only where a test sets a count.
 */
const row = (part: Partial<ChatRow>): ChatRow => ({ ...initialChats[0]!, unread: 0, ...part });

const chats = createStore<ChatRow[]>([]);
const operations = {
  leave: vi.fn(),
  hideChat: vi.fn(),
  setArchived: vi.fn(),
  markRead: vi.fn(),
  loadOlder: vi.fn(),
};
const engine = { snapshot: () => operations };
let navigation: ReturnType<typeof createNavigation>;
let actionsOf: ReturnType<typeof createRowMenu>;
let unwatch: () => void;

beforeEach(() => {
  navigation = createNavigation({
    chats,
    operations: engine.snapshot,
    isSignedIn: () => true,
    isLocked: () => false,
  });
  actionsOf = createRowMenu({ chats, engine, navigation, features: [] } as unknown as Account);
  unwatch = dialogs.watch(() => {});
});
afterEach(() => unwatch());

const press = (chat: ChatRow, label: string) =>
  actionsOf(chat)
    .find((action) => action.label === label)!
    .onPress();
/**
 * The dialog is held in a variable because, once it is closed, `first()` gives the next one or
 * none. A wrong label makes the test fail at the `!`.
 */
const answer = (label: string) => {
  const dialog = dialogs.first()!;
  dialogs.close(dialog.id);
  dialog.buttons.find(({ text }) => text === label)!.onPress?.();
};

const EVERYDAY = ['Archive conversation', 'Pin conversation', 'Mute notifications'];

// The demo case has no `live` flag, and its menu ends without an entry for hiding or leaving. A
// removed chat offers nothing but opening and deletion from the device.
test.each<{ what: string; chat: Partial<ChatRow>; menu: string[] }>([
  { what: 'removed', chat: { live: true, removed: true }, menu: ['Delete from this device'] },
  { what: 'demo', chat: { unread: 1 }, menu: ['Mark as read', ...EVERYDAY] },
  { what: 'private', chat: { live: true }, menu: [...EVERYDAY, 'Hide chat'] },
  { what: 'group', chat: { live: true, type: 'group' }, menu: [...EVERYDAY, 'Leave group'] },
  {
    what: 'own channel',
    chat: { live: true, type: 'channel', owner: 'me' },
    menu: [...EVERYDAY, 'Leave channel', 'Delete channel'],
  },
])('the menu of a chat: $what', ({ chat, menu }) => {
  // Sets `pinned` to false so that the label is "Pin conversation" whatever the demo chat starts
  // with.
  const labels = actionsOf(row({ pinned: false, ...chat })).map(({ label }) => label);
  expect(labels).toEqual(['Open', ...menu]);
});

test('leaving asks first; a channel without another admin goes with the user', async () => {
  // The user is the only admin, so the question has to warn that the channel ends for everyone.
  const channel = row({ id: 'c', live: true, type: 'channel', owner: 'me', admins: ['me'] });
  chats.set([channel]);
  navigation.open('c');
  press(channel, 'Leave channel');
  expect(dialogs.first()!.message).toContain('deleted for everyone');
  // The single call expected at the end also proves that cancelling left nothing behind: the
  // second round alone reaches the engine.
  answer('Cancel');
  press(channel, 'Leave channel');
  // The confirming button bears the same label as the menu entry.
  answer('Leave channel');
  await vi.waitFor(() => expect(navigation.state.get().openId).toBeUndefined());
  expect(operations.leave.mock.calls).toEqual([['c']]);
});

test('a refused change says how long to wait; one of an account that left says nothing', async () => {
  const chat = row({ live: true });
  // Both operations fail once with an abort, the error that `alertFailed` passes over in silence.
  for (const operation of [operations.setArchived, operations.hideChat]) {
    operation.mockRejectedValueOnce(new DOMException('gone', 'AbortError'));
  }
  press(chat, 'Archive conversation');
  press(chat, 'Hide chat');
  operations.setArchived.mockRejectedValueOnce(new ApiError(429, 'rate_limited', '', 90));
  press(chat, 'Archive conversation');
  await vi.waitFor(() => expect(dialogs.first()).toBeDefined());
  // A wait of 90 seconds is told as 2 minutes, so the started minute counts.
  expect(dialogs.first()!.message).toContain('2 minutes');
  answer('OK');
  // Nothing is left after one answer, so the two aborted operations opened no dialog of their own.
  expect(dialogs.first()).toBeUndefined();
});

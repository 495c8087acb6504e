/*
 * Drives a navigation over a store of chat rows and compares its state after each step. Each test
 * gets a new navigation, while the rows, the lock and the sign-in are shared variables that are
 * reset before it. The navigation subscribes to `chats`, so a test makes a chat vanish by setting
 * a list without it. The back button and the wait for a new chat are checked here too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '#/base/store';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow } from '#/model/records';
import { chatBack, chatLeaving, inboxBack, settingsBack } from '#/ui/frame/backHolder';
import type { Account } from './account';
import { goBack } from './backOrder';
import { createNavigation, type NavigationState } from './navigation';
import { whenListed } from './reveal';

/**
 * Live and with 3 unread, so that opening a row shows both effects of `markRead`: the count drops
 * to 0 and the operation is called.
 */
const row = (id: string, part: Partial<ChatRow> = {}): ChatRow => ({
  ...initialChats[0]!,
  id,
  live: true,
  unread: 3,
  messages: [],
  loadedSeq: 1,
  ...part,
});

const chats = createStore<ChatRow[]>([]);
const markRead = vi.fn();
let isLocked = false;
let isSignedIn = true;
let navigation: ReturnType<typeof createNavigation>;
const state = () => navigation.state.get();

beforeEach(() => {
  vi.useFakeTimers();
  markRead.mockReset();
  isLocked = false;
  isSignedIn = true;
  chats.set([row('a'), row('b')]);
  navigation = createNavigation({
    chats,
    operations: () => ({ markRead }),
    // Functions rather than values, so that a test can sign out or lock the app after the
    // navigation was made.
    isSignedIn: () => isSignedIn,
    isLocked: () => isLocked,
  });
});
afterEach(() => {
  vi.useRealTimers();
});

test('opening a chat reads it and keeps how much was unread; a locked app reads nothing yet', () => {
  navigation.toTab('contacts');
  navigation.showProfile({ kind: 'person', userId: 'budi' });
  navigation.open('a');
  // `unreadAtOpen` is taken before the chat is marked as read, so it stays 3 while the row goes to
  // 0.
  expect(state()).toMatchObject({ openId: 'a', unreadAtOpen: 3, tab: 'chats', profiles: [] });
  expect(chats.get().map(({ unread }) => unread)).toEqual([0, 3]);

  isLocked = true;
  navigation.open('b');
  expect(chats.get()[1]).toMatchObject({ unread: 3 });
  isLocked = false;
  navigation.seeOpenChat();
  expect(chats.get()[1]).toMatchObject({ unread: 0 });
  // The call for 'b' comes from `seeOpenChat`, since opening it behind the lock made none.
  expect(markRead.mock.calls).toEqual([['a'], ['b']]);
});

test('an open chat that vanishes closes with a notice, unless the user left it', async () => {
  navigation.open('a');
  chats.set([row('b')]);
  expect(state()).toMatchObject({ openId: undefined, goneId: 'a' });
  // Once the chat is listed again the notice goes, but the chat is not reopened.
  chats.set([row('a'), row('b')]);
  expect(state().goneId).toBeUndefined();

  navigation.open('b');
  // The row goes while 'b' still counts as being left, so the chat closes and `goneId` stays as it
  // was.
  await navigation.leave('b', async () => chats.set([row('a')]));
  expect(state()).toMatchObject({ openId: undefined, goneId: undefined });

  // Made a moment ago: not listed yet, and no reason to close it.
  navigation.open('a');
  navigation.open('new');
  expect(state()).toMatchObject({ openId: 'new', goneId: undefined });
});

test('a space opens on its own tab, and the chats tab closes it', () => {
  chats.set([row('space', { type: 'space' })]);
  navigation.open('space');
  // Settings is not a list tab, so the space stays open beneath it.
  navigation.toTab('settings');
  navigation.toTab('spaces');
  expect(state()).toMatchObject({ openId: 'space', tab: 'spaces' });
  navigation.toTab('chats');
  expect(state().openId).toBeUndefined();
});

test('a chat does not open after signing out', () => {
  // Made just before signing out, and listed nowhere any more.
  isSignedIn = false;
  // With neither a row nor a session, `show` returns before it changes the state.
  navigation.open('new');
  expect(state().openId).toBeUndefined();
});

test('a jump belongs to the chat that it was asked for', () => {
  navigation.open('a', 'm1');
  expect(state().jumpToId).toBe('m1');
  navigation.open('b');
  expect(state()).toMatchObject({ openId: 'b', jumpToId: undefined });
});

test('a chat that was just made is waited for, five seconds at most', async () => {
  const listed = vi.fn();
  void whenListed(chats, 'c').then(listed);
  void whenListed(chats, 'never').then(listed);
  await vi.advanceTimersByTimeAsync(1000);
  expect(listed).not.toHaveBeenCalled();
  chats.set([row('c')]);
  await vi.advanceTimersByTimeAsync(200);
  expect(listed.mock.calls).toEqual([['c']]);
  // 1000, 200 and 3800 ms make the full 25 polls of 200 ms. The id is then returned although the
  // chat was never listed.
  await vi.advanceTimersByTimeAsync(3800);
  expect(listed.mock.calls).toEqual([['c'], ['never']]);
});

const zoom = { name: 'Ani', hue: 1 };
const ani = { kind: 'person', userId: 'u1' } as const;

// `used` names the holder that takes the press, and `to` is what remains open, with the chats tab
// and no profiles unless it says otherwise. For the contacts the inbox would take the press, but
// it is asked only on the chats tab, so the tab changes.
test.each<{
  what: string;
  from: Partial<NavigationState>;
  used?: 'chat' | 'settings' | 'inbox';
  to: Partial<NavigationState> | 'system';
}>([
  { what: 'a zoomed picture', from: { zoom, profiles: [ani] }, to: { profiles: [ani] } },
  {
    what: 'a profile',
    from: { profiles: [ani, ani], openId: 'a' },
    to: { profiles: [ani], openId: 'a' },
  },
  { what: 'something in the chat', from: { openId: 'a' }, used: 'chat', to: { openId: 'a' } },
  { what: 'the chat', from: { openId: 'a', tab: 'contacts' }, to: { tab: 'contacts' } },
  { what: 'a settings page', from: { tab: 'settings' }, used: 'settings', to: { tab: 'settings' } },
  { what: 'the settings', from: { tab: 'settings' }, to: { tab: 'chats' } },
  { what: 'the contacts', from: { tab: 'contacts' }, used: 'inbox', to: { tab: 'chats' } },
  { what: 'a search', from: {}, used: 'inbox', to: { tab: 'chats' } },
  { what: 'the app', from: {}, to: 'system' },
])('back closes $what', ({ from, used, to }) => {
  const holders = { chat: chatBack, settings: settingsBack, inbox: inboxBack };
  // The holders are shared by the whole module, so each case sets all three.
  for (const [name, holder] of Object.entries(holders)) holder.current = () => name === used;
  navigation.state.set({ ...state(), ...from });
  const before = state();
  expect(goBack({ navigation, features: [] } as unknown as Account)).toBe(to !== 'system');
  const { zoom: zoomed, profiles, openId, tab } = state();
  const left = to === 'system' ? before : { tab: 'chats', profiles: [], ...to };
  expect({ zoom: zoomed, profiles, openId, tab }).toEqual({
    zoom: left.zoom,
    profiles: left.profiles,
    openId: left.openId,
    tab: left.tab,
  });
});

test('another chat or list opens only once the open chat lets the user leave', () => {
  navigation.open('a');
  const leaving = vi.fn<(leave: () => void) => void>();
  // The mock only records the step it is given, so the move waits until the test runs that step.
  chatLeaving.current = leaving;
  // Jumping within the open chat leaves nothing, so it does not ask.
  navigation.open('a', 'm1');
  expect(leaving).not.toHaveBeenCalled();
  navigation.openSettings('b');
  expect(state()).toMatchObject({ openId: 'a', settingsOnOpen: undefined });
  leaving.mock.lastCall![0]();
  expect(state()).toMatchObject({ openId: 'b', settingsOnOpen: true });
  // Left in place, it would hold back the moves of any test after this one.
  chatLeaving.current = null;
});

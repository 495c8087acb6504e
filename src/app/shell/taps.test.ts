/*
 * Feeds one notification tap to `createTaps` and then changes the chat list by hand, to see
 * whether the chat opens, keeps waiting or is forgotten. The account is a stub with only the parts
 * needed here, and its engine reports `isLive` as the test has set it.
 */
import { expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createAccountEvents } from '#/app/account/events';
import { createStore } from '#/base/store';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow } from '#/model/records';
import type { PushTap } from '#/net/types';
import { createTaps } from './taps';

const chat: ChatRow = { ...initialChats[0]!, id: 'c1' };

/**
 * The stub reads it at each call, so a test can go live after the tap.
 */
let isLive: boolean;

function startTaps(listed: ChatRow[], tap: PushTap) {
  const chats = createStore(listed);
  const open = vi.fn();
  const taps = createTaps({
    account: createStore<Account | undefined>({
      chats,
      events: createAccountEvents(),
      navigation: { open },
      engine: { snapshot: () => ({ live: isLive }), subscribe: () => () => {} },
    } as unknown as Account),
    // Reports the tap and then settles, both before `start` returns, as when a tap started the
    // app.
    onPushTap(onTap, onSettled) {
      onTap(tap);
      onSettled();
      return () => {};
    },
  });
  taps.start();
  return { chats, open, taps };
}

// `before` puts the chat in the list ahead of the tap. In all rows the list ends up with `c1`
// alone, so a tap on `c2` finds nothing and is dropped.
test.each<{ what: string; tap: PushTap; listed?: 'before' | 'after'; opens: boolean }>([
  {
    what: 'a listed chat',
    tap: { type: 'message', conversationId: 'c1' },
    listed: 'before',
    opens: true,
  },
  {
    what: 'one that the list brings',
    tap: { type: 'message', conversationId: 'c1' },
    listed: 'after',
    opens: true,
  },
  {
    what: 'one that is gone',
    tap: { type: 'message', conversationId: 'c2' },
    listed: 'after',
    opens: false,
  },
  { what: 'a call', tap: { type: 'call', conversationId: 'c1' }, listed: 'before', opens: false },
])('a tapped notification of $what', ({ tap, listed, opens }) => {
  // A tap that comes while not live sets no time for reading again, so the first list that arrives
  // when live decides.
  isLive = false;
  const { chats, open, taps } = startTaps(listed === 'before' ? [chat] : [], tap);
  expect(taps.state.get()).toMatchObject({ isChecked: true });
  if (listed === 'after') expect(open).not.toHaveBeenCalled();
  isLive = true;
  chats.set([chat]);
  expect(open.mock.calls).toEqual(opens ? [['c1']] : []);
  expect(taps.state.get().waitingId).toBeUndefined();
});

test('a tapped new chat opens although another one changes before it is listed', () => {
  isLive = true;
  const other = { ...chat, id: 'c2' };
  const { chats, open } = startTaps([other], { type: 'message', conversationId: 'c1' });
  // Without `c1` in it, this live list would end the wait, but the 10 seconds granted at the tap
  // are still running.
  chats.set([{ ...other, unread: 1 }]);
  chats.set([chat, other]);
  expect(open.mock.calls).toEqual([['c1']]);
});

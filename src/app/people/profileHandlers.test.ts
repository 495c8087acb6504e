/*
 * Checks that a chat which takes long to create has an effect only while the profile that asked
 * for it is still showing. A real navigation and real handlers run on a stub account whose
 * createDirect hangs on a deferred promise. The test starts an action, may close the profile, and
 * then lets the chat appear.
 */
import { expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createAccountEvents } from '#/app/account/events';
import { createNavigation } from '#/app/account/navigation';
import { createStore } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { deferred } from '#test/deferred';
import { profileHandlers } from './profileHandlers';

function openProfile() {
  const chats = createStore<ChatRow[]>([]);
  const created = deferred<string>();
  const operations = { createDirect: () => created.promise, markRead() {}, loadOlder: vi.fn() };
  const navigation = createNavigation({
    chats,
    operations: () => operations,
    isSignedIn: () => true,
    isLocked: () => false,
  });
  const onCall = vi.fn();
  const account = {
    chats,
    navigation,
    engine: { snapshot: () => operations },
    events: createAccountEvents(),
    signal: new AbortController().signal,
    onEnd() {},
  } as unknown as Account;
  navigation.showProfile({ kind: 'person', userId: 'budi' });
  return {
    navigation,
    onCall,
    handlers: profileHandlers(account, { onCall }),
    chatAppears() {
      // The row is listed before the id resolves, so the handler finds the chat in the list as
      // soon as it goes on.
      chats.set([{ id: 'c1', type: 'private', memberIds: ['budi'] } as unknown as ChatRow]);
      created.resolve('c1');
    },
  };
}

test.each([true, false])(
  'a slow new chat counts only if the profile is still open: %s',
  async (staysOpen) => {
    for (const action of ['onMessage', 'onCall'] as const) {
      const { navigation, onCall, handlers, chatAppears } = openProfile();
      const done = handlers[action]!('budi', 'voice');
      // Closing comes before chatAppears, while the handler is still waiting for the chat.
      if (!staysOpen) navigation.closeProfile();
      chatAppears();
      await done;
      const { openId } = navigation.state.get();
      // A call shows in the spy, a message in the chat that navigation has open.
      expect(action === 'onCall' ? onCall.mock.calls.length > 0 : openId === 'c1').toBe(staysOpen);
    }
  },
);

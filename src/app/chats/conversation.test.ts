/*
 * Checks which engine operations the commands of a conversation call, and with which arguments.
 * `open` puts a single chat into a real store, replaces the operations with mocks and returns both
 * together, so a test runs a command and then reads the mock. The mocks don't write to the store,
 * so the row stays as the test set it up. Demo reactions have no engine behind them and are read
 * from the store instead.
 */
import { expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createAccountEvents } from '#/app/account/events';
import { createStore } from '#/base/store';
import type { E2eeNotices } from '#/crypto/types';
import { withPreview } from '#/model/bodies/linkPreview';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow, MessageRow } from '#/model/records';
import { Alert } from '#/ui/overlays/dialogs';
import { createConversation } from './conversation';
import { reactInDemo } from './demoMessages';

/**
 * The tests look for this sequence number again in what the engine receives.
 */
const message = { id: 'm1', seq: 7, from: 'me', kind: 'text', text: 'Hi' } as MessageRow;
const row = (part: Partial<ChatRow>): ChatRow => ({
  ...initialChats[0]!,
  id: 'c1',
  live: true,
  messages: [message],
  ...part,
});

/**
 * The account has just the parts that are read while the conversation is built. Its navigation is
 * empty, so leaving or forgetting a chat can't be carried out in these tests.
 */
function open(part: Partial<ChatRow>) {
  const chats = createStore([row(part)]);
  const live = {
    send: vi.fn(),
    remove: vi.fn(),
    removeLocal: vi.fn(async () => {}),
    react: vi.fn(),
    edit: vi.fn(),
  };
  const notices = createStore<E2eeNotices>(new Map());
  const account = {
    events: createAccountEvents(),
    chats,
    notices,
    navigation: {},
    engine: { snapshot: () => live },
  };
  return { ...live, ...createConversation(account as unknown as Account, 'c1').commands };
}

test('deleting for everyone names the place in the chat, and deleting here asks no server', () => {
  const { onDeleteForEveryone, onDeleteHere, remove, removeLocal } = open({ deviceOnly: true });
  onDeleteHere('m1');
  expect([removeLocal.mock.calls, remove.mock.calls]).toEqual([[['c1', 'm1']], []]);
  onDeleteForEveryone('m1');
  // The third argument, the failure handler, is skipped. The fourth is a function that looks up a
  // sequence number, so the test calls it with the id.
  const [chatId, ids, , seqOf] = remove.mock.lastCall!;
  expect([chatId, ids, seqOf('m1')]).toEqual(['c1', ['m1'], 7]);
});

test('a message that went out while the user was asked is not discarded', () => {
  const { onDiscard, removeLocal } = open({
    messages: [message, { ...message, id: 'm2', seq: undefined, status: 'failed' }],
  });
  // The first message has a sequence number and stays. The second has none, so it alone reaches
  // `removeLocal`.
  onDiscard('m1');
  onDiscard('m2');
  expect(removeLocal.mock.calls).toEqual([['c1', 'm2']]);
});

test('a reaction is taken back by the same press, in the demo too', () => {
  const { onReact, react } = open({ messages: [{ ...message, reactions: { '👍': ['me'] } }] });
  onReact('m1', '👍');
  // The final `true` says that the user's own reaction is already there, so this press takes it
  // back.
  expect(react).toHaveBeenCalledWith('c1', 'm1', '👍', 7, true);

  const demo = createStore([row({ live: undefined })]);
  const reactions = () => demo.get()[0]!.messages[0]!.reactions;
  reactInDemo(demo, 'c1', 'm1', '👍');
  expect(reactions()).toEqual({ '👍': ['me'] });
  reactInDemo(demo, 'c1', 'm1', '👍');
  // The emoji keeps an empty list; its key doesn't disappear.
  expect(reactions()).toEqual({ '👍': [] });
});

test('correcting a typo keeps the card of a link, and removing the link removes it', () => {
  const linkPreview = { href: 'https://a.id/', host: 'a.id', title: 'A page' };
  const { onEdit, edit } = open({ messages: [{ ...message, linkPreview }] });
  // The first text still holds the address of the card and is sent with it. The second has lost
  // the address, so it goes out as a plain string.
  for (const text of ['Look: https://a.id/', 'Look']) onEdit('m1', text, () => {});
  const bodies = edit.mock.calls.map(([, , body]) => body);
  expect(bodies).toEqual([withPreview('Look: https://a.id/', linkPreview), 'Look']);
});

test('a group that was frozen meanwhile refuses a message, and says why', () => {
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  const { onSend, send } = open({ type: 'group', frozen: true });
  expect(onSend('A poll', undefined)).toBe(false);
  expect(alert).toHaveBeenCalledWith(expect.any(String), expect.stringContaining('froze'));
  expect(send).not.toHaveBeenCalled();
});

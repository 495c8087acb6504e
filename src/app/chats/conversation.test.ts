import { expect, test, vi } from 'vitest';
import type { Account } from '#/app/account/account';
import { createAccountEvents } from '#/app/account/events';
import { createStore } from '#/base/store';
import type { E2eeNotices } from '#/crypto/types';
import { withPreview } from '#/model/bodies/linkPreview';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow, MessageRow } from '#/model/records';
import { createConversation } from './conversation';

const message = { id: 'm1', seq: 7, from: 'me', kind: 'text', text: 'Hi' } as MessageRow;
const row = (part: Partial<ChatRow>): ChatRow => ({
  ...initialChats[0]!,
  id: 'c1',
  live: true,
  messages: [message],
  ...part,
});

function open(part: Partial<ChatRow>) {
  const chats = createStore([row(part)]);
  const live = {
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
  const conversation = createConversation(account as unknown as Account, 'c1');
  return { ...live, chats, can: conversation.actionsFor(chats.get()[0]!) };
}

test.each<[string, Partial<ChatRow>, string[]]>([
  ['demo', { live: undefined }, []],
  ['direct', {}, ['onDelete', 'onEdit', 'onPin']],
  ['encrypted', { e2ee: true }, ['onDelete', 'onPin']],
  ['kept on the device', { deviceOnly: true }, ['onDelete', 'onPin']],
  ['group', { type: 'group', admins: ['u2'] }, ['groupMenu', 'onDelete', 'onEdit']],
  ['own channel', { type: 'channel', admins: ['me'] }, ['onDelete', 'onEdit', 'onPin']],
])('what a chat allows: %s', (_, part, allowed) => {
  const { can } = open(part);
  const asked = ['groupMenu', 'onDelete', 'onEdit', 'onPin'] as const;
  expect(asked.filter((name) => can[name] !== undefined)).toEqual(allowed);
});

test('deleting goes to where the messages are kept, by their place in the chat', () => {
  const onServer = open({});
  onServer.can.onDelete!('m1');
  const [chatId, ids, , seqOf] = onServer.remove.mock.lastCall!;
  expect([chatId, ids, seqOf('m1')]).toEqual(['c1', ['m1'], 7]);
  const onDevice = open({ deviceOnly: true });
  onDevice.can.onDelete!('m1');
  expect(onDevice.removeLocal).toHaveBeenCalledWith('c1', 'm1');
  expect(onDevice.remove).not.toHaveBeenCalled();
});

test('a message that went out while the user was asked is not discarded', () => {
  const { can, removeLocal } = open({
    messages: [message, { ...message, id: 'm2', seq: undefined, status: 'failed' }],
  });
  can.onDiscard!('m1');
  can.onDiscard!('m2');
  expect(removeLocal.mock.calls).toEqual([['c1', 'm2']]);
});

test('a reaction is taken back by the same press, in the demo too', () => {
  const { can, react } = open({ messages: [{ ...message, reactions: { '👍': ['me'] } }] });
  can.onReact('m1', '👍');
  expect(react).toHaveBeenCalledWith('c1', 'm1', '👍', 7, true);

  const demo = open({ live: undefined });
  const reactions = () => demo.chats.get()[0]!.messages[0]!.reactions;
  demo.can.onReact('m1', '👍');
  expect(reactions()).toEqual({ '👍': ['me'] });
  demo.can.onReact('m1', '👍');
  expect(reactions()).toEqual({ '👍': [] });
});

test('correcting a typo keeps the card of a link, and removing the link removes it', () => {
  const linkPreview = { href: 'https://a.id/', host: 'a.id', title: 'A page' };
  const { can, edit } = open({ messages: [{ ...message, linkPreview }] });
  for (const text of ['Look: https://a.id/', 'Look']) can.onEdit!('m1', text, () => {});
  const bodies = edit.mock.calls.map(([, , body]) => body);
  expect(bodies).toEqual([withPreview('Look: https://a.id/', linkPreview), 'Look']);
});

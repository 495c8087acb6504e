/*
 * Runs short lists of changes against one stored message and checks the row that is then read back
 * from the store. Each case numbers its changes in reading order but hands them over reversed, so
 * it passes only if they are applied by their sequence number. The rights come from one group with
 * an admin, the sender and an uninvolved member.
 */
import { expect, test } from 'vitest';
import type { Conversation, KeptMessage } from '#/model/records';
import type { MessageChange } from '#/net/types';
import { openLocalStore } from '#/store/openLocalStore';
import { applyChanges, mayDeleteIn } from './storedChanges';

const member = (userId: string, role: 'admin' | 'member') => ({
  userId,
  name: userId,
  role,
  lastReadSeq: 0,
});
/**
 * Only the fields that the deletion check reads are filled in, hence the cast.
 */
const group = {
  id: 'c1',
  kind: 'group',
  members: [member('ani', 'admin'), member('budi', 'member'), member('citra', 'member')],
} as unknown as Conversation;

const message = (more: Partial<KeptMessage> = {}): KeptMessage => ({
  id: 'm1',
  conversationId: 'c1',
  senderId: 'budi',
  kind: 'text',
  body: 'Hello',
  createdAt: '2026-03-02T08:00:00.000Z',
  seq: 1,
  ...more,
});

type News = Partial<MessageChange> & Pick<MessageChange, 'kind'>;
const erase = (userId: string): News => ({ kind: 'delete', userId });
const edit: News = { kind: 'edit', userId: 'budi', body: 'Hi' };
const react = (on: boolean): News => ({ kind: 'react', userId: 'citra', emoji: '👍', on });

const gone = { body: '', deleted: true, reactions: undefined };
const plain = { body: 'Hello', deleted: undefined, reactions: undefined };
const sealed = { enc: true, secure: true };

test.each<[string, KeptMessage, News[], Partial<KeptMessage>]>([
  ['its sender deletes it', message(), [erase('budi')], gone],
  ['an admin deletes it', message(), [erase('ani')], gone],
  ['another member may not delete it', message(), [erase('citra')], plain],
  ['system notices cannot be deleted', message({ kind: 'system' }), [erase('budi')], plain],
  [
    'an edit, then a reaction',
    message(),
    [edit, react(true)],
    { ...plain, body: 'Hi', edited: true, reactions: { '👍': ['citra'] } },
  ],
  ['a reaction taken back', message(), [react(true), react(false)], plain],
  [
    'changes from before a deletion are ignored',
    message(gone),
    [react(true), edit, erase('budi')],
    gone,
  ],
  [
    'plain edits and reactions do not change a sealed message',
    message(sealed),
    [react(true), edit],
    plain,
  ],
  ['a sealed message can be deleted', message(sealed), [erase('budi')], { ...gone, ...sealed }],
])('%s', async (name, stored, news, expected) => {
  // The name of the case without spaces and punctuation names the store, so that no case finds
  // another's row.
  const store = openLocalStore('changes', name.replaceAll(/\W/g, ''));
  await store.put('c1', [stored]);
  const changes = news.map((one, at) => ({ messageId: 'm1', messageSeq: 1, seq: at + 1, ...one }));
  // With a reaction set as 1 and taken back as 2, the list arrives as 2, 1. Applied in that order,
  // the reaction would remain.
  await applyChanges(store, 'c1', changes.reverse() as MessageChange[], mayDeleteIn(group));
  const [now] = await store.list('c1');
  // A key expected as undefined must still exist for `toMatchObject`, so `plain` supplies those
  // that the stored row lacks.
  expect({ ...plain, ...now }).toMatchObject(expected);
});

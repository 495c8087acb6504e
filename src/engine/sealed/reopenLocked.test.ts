/*
 * Checks that a locked reaction survives a failed write and is applied by the next try. The store
 * holds the message `m1` and a locked row `m2`, and stub keys open whatever they get as a reaction
 * to `m1`. The same reopening runs first into a copy of the store whose `put` rejects, then into
 * the store itself.
 */
import { expect, test } from 'vitest';
import { encodeControl } from '#/crypto/controls';
import type { E2EE } from '#/crypto/types';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from '#/store/openLocalStore';
import { reopenLocked } from './reopenLocked';

const row = (seq: number, more: Partial<KeptMessage>): KeptMessage => ({
  id: `m${seq}`,
  conversationId: 'c1',
  seq,
  senderId: 'budi',
  kind: 'text',
  body: '',
  createdAt: '2026-08-05T08:00:00.000Z',
  ...more,
});

test('a reopened reaction that cannot be stored is not lost', async () => {
  const store = openLocalStore('ani');
  const message = row(1, { body: 'Lunch?' });
  const locked = row(2, {
    enc: true,
    fromDevice: 'd1',
    sealed: 'sealed',
    sealedErr: 'key_changed',
  });
  await store.put('c1', [message, locked]);
  const reaction = encodeControl({ t: 'react', id: 'm1', seq: 1, emoji: '👍', on: true });
  const done = async () => {};
  const keys = { begin: done, flush: done, discard: done, open: async () => reaction };
  const reopen = (into: typeof store) => {
    const device = { userId: 'budi', deviceId: 'd1' };
    return reopenLocked(keys as unknown as E2EE, into, 'c1', [device], done, [], () => {});
  };

  const full = { ...store, put: () => Promise.reject(new Error('disk full')) };
  await expect(reopen(full)).rejects.toThrow('disk full');
  await reopen(store);
  // The hidden row `m2` is gone, and its emoji stands on `m1` under its sender.
  expect(await store.list('c1')).toEqual([{ ...message, reactions: { '👍': ['budi'] } }]);
});

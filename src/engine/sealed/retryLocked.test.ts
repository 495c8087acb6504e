/*
 * Checks that a retry of locked messages can fail at any of three points and still lose nothing:
 * storing a reaction, applying a report or saving the used keys. Each test runs retryLocked on the
 * same locked row with a key manager made for the case and lets one step fail with "disk full".
 * The first two then repeat the call with the same store and look at what is left there.
 */
import { expect, test, vi } from 'vitest';
import { encodeControl } from '#/crypto/controls';
import { createKeyTurns } from '#/crypto/keyTurns';
import type { E2EE } from '#/crypto/types';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from '#/store/openLocalStore';
import type { LocalStore } from '#/store/types';
import { retryLocked } from './retryLocked';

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

const locked = row(2, {
  enc: true,
  fromDevice: 'd1',
  sealed: 'sealed',
  sealedErr: 'key_changed',
});

const done = async () => {};
const reopen = async (keys: object, store: LocalStore, applyControls = done) => {
  const retry = { enc: keys as E2EE, store, check: () => {} };
  return retryLocked('c1', [locked], retry, applyControls);
};

test('a reopened reaction that cannot be stored is not lost', async () => {
  const store = openLocalStore('ani');
  const message = row(1, { body: 'Lunch?' });
  await store.put('c1', [message, locked]);
  const reaction = encodeControl({ t: 'react', id: 'm1', seq: 1, emoji: '👍', on: true });
  const keys = { begin: done, flush: done, discard: done, open: async () => reaction };

  // Only put fails here, and reads still reach the real store. A reaction is a control row, which
  // writeBack does not put itself, so the error comes up through applyReaction, before
  // removeControls could delete the locked row.
  const full = { ...store, put: () => Promise.reject(new Error('disk full')) };
  await expect(reopen(keys, full)).rejects.toThrow('disk full');
  await reopen(keys, store);
  expect(await store.list('c1')).toEqual([{ ...message, reactions: { '👍': ['budi'] } }]);
});

test('a reopened report that cannot be applied yet is not lost', async () => {
  const store = openLocalStore('dewi');
  await store.put('c1', [locked]);
  const report = { t: 'unopened' as const, ids: ['m1'] };
  const keys = { begin: done, flush: done, discard: done, open: async () => encodeControl(report) };
  // Only the first call fails. Controls are removed after they were applied, so the row is still
  // there for the second try.
  const apply = vi.fn(done).mockRejectedValueOnce(new Error('disk full'));
  await expect(reopen(keys, store, apply)).rejects.toThrow('disk full');
  await reopen(keys, store, apply);
  expect(apply).toHaveBeenLastCalledWith([[locked, report]]);
  expect(await store.list('c1')).toEqual([]);
});

test('if the keys cannot be saved, the batch that waits for them is not dropped', async () => {
  const store = openLocalStore('citra');
  await store.put('c1', [locked]);
  const write = () => Promise.reject(new Error('disk full'));
  const turns = createKeyTurns({ kv: { ...store.kv, write } });
  let next: Promise<void> | undefined;
  const open = () => {
    // Asked for while the retry's own batch is still open, so this one has to wait until that
    // batch ends.
    next = turns.begin();
    return turns.inBatch(async (keys) => {
      await keys.set('session', 'used');
      return 'Lunch?';
    });
  };
  await expect(reopen({ ...turns, open }, store)).rejects.toThrow('disk full');
  await next;
  const save = vi.fn(async () => {});
  // The failed flush has already ended the first batch. A discard after it would hit this second
  // one, and save would not be called.
  await turns.flush(save);
  expect(save).toHaveBeenCalledOnce();
});

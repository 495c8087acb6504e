/*
 * Runs the outbox against an in-memory store, so that tests can compare the entries in memory,
 * what was written under the outbox key, and what another outbox over the same store loads. A new
 * outbox starts with no entries in memory, which is how a restart is played here. Setting isBroken
 * makes saving fail, and writes counts the saves.
 */
import { expect, test, vi } from 'vitest';
import type { OutboxItem } from '#/engine/queues.types';
import { memoryMeta } from '#test/memoryMeta';
import { createOutbox } from './outbox';
import { outboxMessage } from './outboxMessage';

const at = '2026-03-02T08:00:00.000Z';
const item = (id: string, more: Partial<OutboxItem> = {}): OutboxItem => ({
  chatId: 'c1',
  id,
  text: `text ${id}`,
  createdAt: at,
  ...more,
});
const ids = (items: readonly OutboxItem[]) => items.map(({ id }) => id);

test('entries survive a restart, in order, until they are confirmed', async () => {
  const store = memoryMeta();
  const outbox = createOutbox(store);
  // Not awaited, to check that each change sees what the previous one wrote.
  void outbox.add(item('a'));
  void outbox.add(item('b', { chatId: 'c2' }));
  void outbox.add(item('c'));
  // Adding an id again drops the old entry and appends the new one, so a ends up behind c.
  void outbox.add(item('a', { text: 'again' }));
  void outbox.reject('b');
  // The lookup knows no seq for c2, so b stays without afterSeq.
  await outbox.place((chatId) => (chatId === 'c1' ? 7 : undefined));
  expect(await createOutbox(store).list()).toEqual([
    item('b', { chatId: 'c2', rejected: true }),
    item('c', { afterSeq: 7 }),
    item('a', { text: 'again', afterSeq: 7 }),
  ]);
  // The unknown x is ignored. This removes c, the next call a, and the last one b; the emptied
  // list reads as null.
  await outbox.forget(['c', 'x']);
  await outbox.dropChat('c1');
  await outbox.remove('b');
  expect(store.json('outbox')).toBeNull();
});

test('a new outbox waits for the pending changes of the one it replaces', async () => {
  const store = memoryMeta();
  // Not awaited: if the second outbox read the list before this write ended, its own write would
  // lose a.
  const adding = createOutbox(store).add(item('a'));
  await createOutbox(store).add(item('b'));
  await adding;
  expect(ids(await createOutbox(store).list())).toEqual(['a', 'b']);
});

test('what a full store could not take is saved later', async () => {
  const store = memoryMeta();
  const outbox = createOutbox(store);
  await outbox.add(item('sent'));
  store.isBroken = true;
  const changes = [outbox.remove('sent'), outbox.add(item('a')), outbox.add(item('b'))];
  // Memory goes from [a, b] to [b] although no save succeeds. All four changes stay queued, and
  // the later save replays them in order on the stored [sent].
  changes.push(outbox.remove('a'));
  for (const { status } of await Promise.allSettled(changes)) expect(status).toBe('rejected');
  expect(ids(await outbox.list())).toEqual(['b']);
  store.isBroken = false;
  await outbox.save();
  expect(ids(await createOutbox(store).list())).toEqual(['b']);
});

test('nothing from before the history was wiped gets back into the store', async () => {
  const store = Object.assign(memoryMeta({ outbox: [item('a')] }), { wipeCount: 0 });
  const outbox = createOutbox(store);
  store.isBroken = true;
  await outbox.add(item('b')).catch(() => {});
  store.isBroken = false;
  await store.setMeta('outbox', null);
  store.wipeCount += 1;
  // The raised wipeCount makes this add discard the queued b, so the store gets c alone while
  // memory still holds all three.
  await outbox.add(item('c'));
  expect([ids(outbox.entries()), ids(store.json('outbox'))]).toEqual([['a', 'b', 'c'], ['c']]);
});

test('a change without effect leaves the store alone', async () => {
  const store = memoryMeta({ outbox: [item('a', { afterSeq: 3, rejected: true })] });
  const outbox = createOutbox(store);
  // Before the list is loaded, even a change without effect goes to the store, so the reads are
  // counted from here.
  await outbox.load();
  const read = vi.spyOn(store, 'getMeta');
  await outbox.reject('a');
  await outbox.reject('x');
  await outbox.forget(['x']);
  await outbox.remove('x');
  await outbox.dropChat('c2');
  // The entry keeps its afterSeq of 3, so the 9 is not taken and nothing counts as changed.
  await outbox.place(() => 9);
  expect([read.mock.calls.length, store.writes]).toEqual([0, 0]);
});

test('keeping a message twice stores it once; another message with its id is a conflict', async () => {
  const store = memoryMeta();
  const outbox = createOutbox(store);
  const keep = (entry: OutboxItem) => outbox.keep(entry, () => {});
  await keep(item('a'));
  // A different createdAt still makes it the same message.
  await keep(item('a', { createdAt: 'later' }));
  expect([ids(store.json('outbox')), store.writes]).toEqual([['a'], 1]);
  await expect(keep(item('a', { text: 'other' }))).rejects.toThrow('conflicts');
  await expect(keep(item('a', { forwarded: true }))).rejects.toThrow('conflicts');
  await outbox.add(item('a'));
  await outbox.reject('a');
  // Once the entry is rejected, equal content is a conflict too.
  await expect(keep(item('a'))).rejects.toThrow('conflicts');
  const cancelled = () => {
    throw new Error('account changed');
  };
  await expect(outbox.keep(item('b'), cancelled)).rejects.toThrow('account changed');
  expect(ids(store.json('outbox'))).toEqual(['a']);
});

test.each(['{}', '[1]', 'no json'])(
  'a damaged list (%s) fails and stays as it is',
  async (text) => {
    const store = memoryMeta({ outbox: text });
    const outbox = createOutbox(store);
    await expect(outbox.list()).rejects.toThrow();
    // Adding must fail as well, since starting a fresh list would overwrite the damaged one.
    await expect(outbox.add(item('a'))).rejects.toThrow();
    expect(store.writes).toBe(0);
  },
);

test('an outbox entry is shown as a failed message', () => {
  expect(outboxMessage(item('a', { replyTo: 'm0', forwarded: true, afterSeq: 4 }))).toMatchObject({
    id: 'a',
    from: 'me',
    kind: 'text',
    text: 'text a',
    status: 'failed',
    replyTo: 'm0',
    forwarded: true,
    afterSeq: 4,
  });
});

/** What the user entered, sent after another member had changed what it needs. */
import { expect, test } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { lockDraw } from '#/spaces/core/draws/commitment';
import * as build from '#/spaces/core/ops/builders';
import { scriptedSpace } from '#test/scriptedSpace';
import type { Written } from '#test/spaceSeed';
import { OUTDATED } from './types';

/**
 * Checks which of a user's operations are handed back as outdated after another member's change
 * robbed them of their effect, and which are dropped silently. The two tables feed one test that
 * takes every case through the same course: read, fail to post, let the other change in, post
 * again, read back. Two further tests fix when the verdict may fall: not before the log is read up
 * to the entry, and not against an entry that the server holds.
 */
const HEX = 'a'.repeat(64);
const cash = build.createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' }, 'account-1');
const tea = {
  date: '2025-01-01',
  description: 'Tea',
  amount: 5,
  currency: 'IDR',
  direction: 'out',
  accountId: 'account-1',
} as const;
const entry = build.createTransaction(tea, 'txn-0001');
const note = build.updateNote('note-0001', { title: 'Shop' });
const milk = build.addChecklistItem('note-0001', 'Milk', 1, 'item-0001');
const form = build.createForm(
  { title: 'Party', fields: [{ id: 'q1', kind: 'text', label: 'Name' }] },
  'form-0001',
);
const answer = build.submitResponse('form-0001', { q1: 'Ani' });
const draw = build.createDraw({ title: 'Prize', winners: 1 }, 'draw-0001');
const names = build.addEntrants('draw-0001', ['Ani', 'Budi']);
/**
 * Made for exactly Ani and Budi, so the replay refuses it once Cici has been added.
 */
const lock = lockDraw('draw-0001', ['Ani', 'Budi'], HEX).built;
const mix = build.addMix('draw-0001', HEX);
/**
 * Attributes an operation to the user whose controller is tested. The answer cases depend on it,
 * because a stored answer is compared only if it is the sender's own.
 */
const mine = (built: build.BuiltOp) => ({ ...built, by: 'ani' });

/**
 * In order: the test's name, the type of space, what is there at the first reading, what is
 * written while the entry waits, and the entry.
 */
type Case = [string, 'notes' | 'ledger' | 'draw' | 'form', Written[], Written[], build.BuiltOp];

/**
 * Different rules of `isInputLost` decide these. The move to `account-2` enters no text or amount,
 * so it counts only through `isMoveLost`. The replay accepts the new line, yet it is lost because
 * its note is gone. The second answer differs from the stored `{}`, and the lock finds its draw
 * still without a commit.
 */
const LOST: Case[] = [
  ['an expense', 'ledger', [cash], [build.deleteEntity('account', 'account-1')], entry],
  [
    'an amount of a voided expense',
    'ledger',
    [cash, entry],
    [build.voidTransaction('txn-0001')],
    build.editTransaction('txn-0001', { amount: 9 }),
  ],
  [
    'an expense that stays in its old account',
    'ledger',
    [
      cash,
      entry,
      build.createAccount({ name: 'Bank', kind: 'bank', currency: 'IDR' }, 'account-2'),
    ],
    [build.deleteEntity('account', 'account-2')],
    build.editTransaction('txn-0001', { accountId: 'account-2' }),
  ],
  [
    'a text in a deleted note',
    'notes',
    [note],
    [build.deleteEntity('note', 'note-0001')],
    build.updateNote('note-0001', { body: 'Eggs' }),
  ],
  ['a new line of it', 'notes', [note], [build.deleteEntity('note', 'note-0001')], milk],
  ['an answer', 'form', [form], [build.updateForm('form-0001', { closed: true })], answer],
  ['a second answer', 'form', [form], [mine(build.submitResponse('form-0001', {}))], answer],
  [
    'a lock of other names',
    'draw',
    [mine(draw), mine(names)],
    [mine(build.addEntrants('draw-0001', ['Cici']))],
    lock,
  ],
  ['names', 'draw', [mine(draw), mine(names)], [mine(lock)], build.addEntrants('draw-0001', ['X'])],
];

/**
 * The tick sets `done` and `pos`, which aren't entered fields, and a mix has none. The second lock
 * finds a commit in place, and the repeated answer equals the stored one.
 */
const NOT_LOST: Case[] = [
  [
    'a deletion',
    'notes',
    [note],
    [build.deleteEntity('note', 'note-0001')],
    build.deleteEntity('note', 'note-0001'),
  ],
  [
    'a void',
    'ledger',
    [cash, entry],
    [build.voidTransaction('txn-0001')],
    build.voidTransaction('txn-0001', 'Twice'),
  ],
  [
    'a tick',
    'notes',
    [note, milk],
    [build.deleteEntity('note', 'note-0001')],
    build.updateChecklistItem('item-0001', { done: true, pos: 4 }),
  ],
  ['a second lock', 'draw', [mine(draw), mine(names)], [mine(lock)], lock],
  [
    'the same answer twice',
    'form',
    [form],
    [mine(answer)],
    build.submitResponse('form-0001', { q1: 'Ani' }),
  ],
  ['a second mix', 'draw', [draw, names, lock], [mine(mix)], build.addMix('draw-0001', HEX)],
];

test.each([
  ...LOST.map((one) => [...one, [OUTDATED]] as const),
  ...NOT_LOST.map((one) => [...one, []] as const),
])('%s', async (_, type, before, meanwhile, { op }, errors) => {
  const { open, options, upcoming, write } = scriptedSpace(type, before);
  const space = open();
  await space.refresh();
  // Fails the first post, so that the other member's change gets into the log before the entry.
  upcoming.push(new NetworkError());
  await space.send(op);
  write(...meanwhile);
  for (const work of [space.refresh, space.flush]) await work();
  // The same after a restart, and until the user dismisses it.
  for (const shown of [space, open()]) {
    await shown.refresh();
    const { pending } = shown.getSnapshot();
    expect(pending.map(({ error }) => error)).toEqual(errors);
    expect(await options.outbox.list()).toHaveLength(errors.length);
    // The first controller must leave the notice alone, or the second couldn't show that it
    // outlives a restart.
    if (shown !== space) for (const { id } of pending) shown.dismiss(id);
  }
  expect(await options.outbox.list()).toEqual([]);
});

test('an entry is judged only when all before it has been read, also after a restart', async () => {
  const { open, options, upcoming, write } = scriptedSpace('ledger', [cash]);
  const space = open();
  await space.refresh();
  write(build.deleteEntity('account', 'account-1'));
  expect(await space.send(entry.op)).toMatchObject({ status: 'sending' });
  const next = open();
  upcoming.push(new NetworkError());
  await next.refresh();
  // `{}` matches whatever the entry holds: the outbox must still have one, although no verdict is
  // shown yet.
  expect([next.getSnapshot().pending, await options.outbox.list()]).toMatchObject([[], [{}]]);
  await next.refresh();
  expect(next.getSnapshot().pending).toMatchObject([{ status: 'rejected', error: OUTDATED }]);
});

test('an entry that the server has is no refusal, although its repeat came from a viewer', async () => {
  const { open, options, upcoming, append } = scriptedSpace('ledger', [cash]);
  const space = open();
  await space.refresh();
  upcoming.push(
    () => {
      // The server stores the entry but its answer is lost, so the sender repeats it under the
      // same id and gets the 403.
      append(JSON.stringify(entry.op), 'sent');
      throw new NetworkError();
    },
    new ApiError(403, 'forbidden', ''),
  );
  await space.send(entry.op, 'sent');
  await space.flush();
  expect(space.getSnapshot().pending).toMatchObject([{ error: 'forbidden' }]);
  await space.refresh();
  expect([space.getSnapshot().pending, await options.outbox.list()]).toEqual([[], []]);
});

/*
 * Replays small logs through `applySpace` and compares the resulting state, its `ignored` count
 * included. The builders make the operations, and the seed helpers number them and run them for
 * one type of space. Many cases mix valid entries with ones that must be refused, so the count
 * shows that refusals are skipped without stopping the replay. Order matters in these lists,
 * because later entries depend on the ids, authors and numbers of earlier ones.
 */
import { expect, test } from 'vitest';
import type { SpaceType } from '#/model/records';
import * as build from '#/spaces/core/ops/builders';
import { logOf, stateOf } from '#test/spaceSeed';
import { applySpace, replaySpace } from './applySpace';

/**
 * Overrides the author of one operation; the expectations show `ani` as the author of the others.
 */
const byBudi = (built: build.BuiltOp) => ({ ...built, by: 'budi' });

test('entries apply in the order of their numbers, once, and leave the given state alone', () => {
  const log = logOf(['a', 'b', 'c'].map((title) => build.updateNote('__proto__', { title })));
  const first = replaySpace('notes', log.slice(0, 1));
  // Sorted, the numbers run 1, 2, 3, 3. Entry 1 is already in `first`, and the copy under number 3
  // comes after the real third entry because the sort is stable, so the title ends as 'c'. Entries
  // passed over by number don't count as ignored.
  const last = applySpace(first, [log[2]!, { ...log[0]!, seq: 3 }, log[1]!, log[0]!]);
  expect([first, last].map(({ notes }) => notes.get('__proto__')?.title)).toEqual(['a', 'c']);
  expect(last).toMatchObject({ seq: 3, ignored: 0 });
  // A type without rules must count the entry and not throw.
  expect(
    replaySpace('poll' as SpaceType, logOf([build.createDraw({ title: 'D', winners: 1 })])).ignored,
  ).toBe(1);
});

test('notes take the valid fields of a put, and a deleted note takes its items along for good', () => {
  const ops = [
    build.updateNote('note-001', { title: 'Shop', color: 'red' }),
    {
      op: { v: 1, t: 'put', e: 'note', id: 'note-001', f: { title: 5, body: 'Milk', color: null } },
      by: 'budi',
    },
    build.addChecklistItem('note-001', 'Eggs', 1, 'item-001'),
    build.createTask({ title: 'Go', noteId: 'note-001', done: true }, 'task-001'),
    byBudi(build.setTaskDone('task-001', true)),
    build.createTask({ title: 'Id of an item' }, 'item-001'),
  ];
  // The title 5 fails alone, and the body and colour of the same put still apply. The last task is
  // refused because an item already has its id. Marking the task done again leaves the time and
  // author of the fourth entry.
  const state = stateOf('notes', ops);
  expect(state.notes.get('note-001')).toMatchObject({
    title: 'Shop',
    body: 'Milk',
    editedBy: { title: 'ani', body: 'budi' },
  });
  expect(state.notes.get('note-001')).not.toHaveProperty('color');
  expect([...state.tasks.values()]).toMatchObject([{ doneAt: 4000, doneBy: 'ani' }]);

  const later = [
    build.deleteEntity('note', 'note-001'),
    ops[0]!,
    ops[2]!,
    build.setTaskDone('task-001', false),
  ];
  const after = applySpace(state, logOf(later, state.seq));
  // The count carries over: one refusal from the first log, then the put on the deleted note and
  // the one on its deleted item. The task outlives its note and can still change.
  expect([after.notes.size, after.items.size, after.ignored]).toEqual([0, 0, 3]);
  expect(after.tasks.get('task-001')).not.toHaveProperty('doneAt');
});

test('a transaction keeps its currency and its history, and is final once voided', () => {
  const txn = {
    date: '2025-01-01',
    description: 'Tea',
    amount: 5,
    direction: 'out',
    accountId: 'rupiah-1',
  } as const;
  // The edit to the same amount of 5 leaves no trace in the history expected below, while the edit
  // to 7 records the old values, with null for the note that was absent.
  const applied = [
    build.createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' }, 'rupiah-1'),
    build.createAccount({ name: 'Bank', kind: 'bank', currency: 'USD' }, 'dollar-1'),
    build.updateAccount('rupiah-1', { currency: 'USD' }),
    build.createTransaction({ ...txn, currency: 'IDR' }, 'txn-0001'),
    build.editTransaction('txn-0001', { amount: 5 }),
    byBudi(build.editTransaction('txn-0001', { amount: 7, note: 'Hot' })),
  ];
  const state = stateOf('ledger', [
    ...applied,
    build.createTransaction({ ...txn, currency: 'USD' }),
    build.editTransaction('txn-0001', { accountId: 'dollar-1', currency: 'USD' }),
    build.editTransaction('txn-0001', { accountId: 'dollar-1' }),
    { op: { v: 1, t: 'del', e: 'txn', id: 'txn-0001' } },
    build.voidTransaction('txn-0001', 'Twice'),
    build.voidTransaction('txn-0001'),
    build.editTransaction('txn-0001', { amount: 9 }),
    build.deleteEntity('account', 'rupiah-1'),
  ]);
  expect(state.ignored).toBe(7);
  const history = [
    { kind: 'create' },
    { kind: 'edit', by: 'budi', before: { amount: 5, note: null } },
    { kind: 'void', reason: 'Twice' },
  ];
  // Exactly one transaction remains, so the one in USD on the IDR account was refused. The amount
  // of 7 and the reason 'Twice' show that nothing after the first void changed it.
  expect([...state.txns.values()]).toMatchObject([
    { amount: 7, currency: 'IDR', voidReason: 'Twice', history },
  ]);
});

test('a form is its creator’s, and each member has one response while it is open', () => {
  // `constructor` exists on every ordinary object, so an empty response would seem to answer this
  // required question if the lookup reached the prototype.
  const fields = [{ id: 'constructor', kind: 'yesno', label: 'Coming?', required: true } as const];
  const state = stateOf('form', [
    build.createForm({ title: 'Party', fields }, 'form-001'),
    byBudi(build.updateForm('form-001', { closed: true })),
    byBudi(build.submitResponse('form-001', {})),
    byBudi(build.submitResponse('form-001', { constructor: 'yes', stray: 1 }, 'answer-1')),
    byBudi(build.submitResponse('form-001', { constructor: 'no' })),
    build.updateResponse('answer-1', { constructor: 'no' }),
    build.updateForm('form-001', {
      closed: true,
      fields: [{ id: 'q1', kind: 'text', label: 'Name' }],
    }),
    byBudi(build.updateResponse('answer-1', { constructor: 'no' })),
    byBudi(build.deleteEntity('response', 'answer-1')),
  ]);
  // Refused are Budi's edit of the form, his empty response, his second response, the edit by
  // someone else, and his edit and deletion after closing. The closing put itself applies, but its
  // new questions don't, as the form is answered.
  expect(state.ignored).toBe(6);
  expect(state.forms.get('form-001')).toMatchObject({ closed: true, fields });
  expect([...state.responses.values()].map(({ answers }) => JSON.stringify(answers))).toEqual([
    '{"constructor":"yes"}',
  ]);
});

test('a replay starts from the furthest snapshot, checks its records, and survives a malformed one', () => {
  const snapshot = (upto: number, state: object) => ({ op: { v: 1, t: 'snapshot', upto, state } });
  const notes = ['first-id', 'second-id', 'third-id'].map((id) => build.updateNote(id, {}));
  const kept = {
    notes: { stored: { title: 5 } },
    tasks: { untitled: {} },
    tombstones: { a: 1, b: 'x' },
  };
  // The snapshots are entries 4, 5 and 6. The last reaches its own number and so is unusable, and
  // 2 beats 1. The replay starts from `kept` and then applies entry 3, which is why the first two
  // notes are gone.
  const state = stateOf('notes', [...notes, snapshot(2, kept), snapshot(1, {}), snapshot(6, {})]);
  expect([...state.notes.values()]).toMatchObject([
    { id: 'stored', title: '', labels: [] },
    { id: 'third-id' },
  ]);
  expect([state.tasks.size, [...state.tombstones]]).toEqual([0, [['a', 1]]]);

  // A list in place of a table makes the snapshot unusable, so the replay falls back to the full
  // log and counts one ignored entry.
  const malformed = stateOf('notes', [...notes, snapshot(2, { notes: [] })]);
  expect([malformed.notes.size, malformed.ignored]).toEqual([3, 1]);
});

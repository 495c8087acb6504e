/*
 * Checks how refused operations are grouped into entries and what text each entry shows. Every
 * case seeds a state with `stateOf`, then hands further operations to `textsOf`, which wraps them
 * as rejected and condenses each entry to its number of operations, its text and a mark for half a
 * transfer. The cases cover a cash book, notes and a form.
 */
import { expect, test } from 'vitest';
import * as build from '#/spaces/core/ops/builders';
import type { SpaceState } from '#/spaces/core/types';
import { stateOf } from '#test/spaceSeed';
import { refusedEntries } from './refusedEntries';

const textsOf = (state: SpaceState, ops: build.BuiltOp[]) => {
  const pending = ops.map(({ op }, index) => ({
    id: `m${index}`,
    body: JSON.stringify(op),
    status: 'rejected' as const,
  }));
  // The seeded state serves both as the shown and as the confirmed one.
  return refusedEntries({ pending, state, confirmed: state }, 'id').map(
    ({ ids, text, isHalfTransfer }) => [ids.length, text, ...(isHalfTransfer ? ['half'] : [])],
  );
};

// Both edits of the coffee merge into one entry, though its record is voided. The two sides of the
// transfer give the same line, which appears once.
test('each record that the user worked on is named once, with all that was entered', () => {
  const cash = { accountId: 'account-1', currency: 'IDR' };
  const spent = { date: '2025-01-01', description: 'Kopi', amount: 15000, note: 'Panas' };
  const coffee = build.createTransaction({ ...spent, ...cash, direction: 'out' }, 'txn-0001');
  const { ops } = build.transferOps({
    date: '2025-01-01',
    description: 'Tabungan',
    from: cash,
    to: { ...cash, accountId: 'account-2' },
    amount: 5000,
  });
  const account = build.createAccount({ name: 'Kas', kind: 'cash', currency: 'IDR' }, 'account-1');
  expect(
    textsOf(stateOf('ledger', [account, coffee, build.voidTransaction('txn-0001')]), [
      build.editTransaction('txn-0001', { amount: 9000 }),
      build.editTransaction('txn-0001', { note: 'Dingin' }),
      ...ops,
    ]),
  ).toEqual([
    [2, 'Rp 9.000 · Kopi\nDingin'],
    [2, 'Rp 5.000 · Tabungan'],
  ]);

  // Only the first side is in the book, so refusing the second leaves half a transfer.
  const [sent, refused] = ops;
  const arrives = build.createAccount(
    { name: 'Tabungan', kind: 'bank', currency: 'IDR' },
    'account-2',
  );
  expect(textsOf(stateOf('ledger', [account, sent!]), [refused!])).toEqual([
    [1, 'Rp 5.000 · Tabungan', 'half'],
  ]);
  // The reverse case: both sides were recorded and one was voided, so the refused void leaves the
  // other counting alone.
  const refusedVoid = build.voidTransaction(refused!.id);
  expect(
    textsOf(stateOf('ledger', [account, arrives, ...ops, build.voidTransaction(sent!.id)]), [
      refusedVoid,
    ]),
  ).toEqual([[1, 'Rp 5.000 · Tabungan', 'half']]);

  // No note exists in the state, so the text comes from the operations alone.
  expect(
    textsOf(stateOf('notes', []), [
      build.updateNote('note-0001', { title: 'Belanja' }),
      build.updateNote('note-0001', { body: 'Besok' }),
      build.addChecklistItem('note-0001', 'Telur', 1),
    ]),
  ).toEqual([[3, 'Belanja\nBesok\nTelur']]);

  // The question's label comes from the form in the state.
  const fields = [{ id: 'q1', kind: 'yesno', label: 'Datang?' } as const];
  const form = build.createForm({ title: 'Pesta', fields }, 'form-0001');
  expect(
    textsOf(stateOf('form', [form]), [build.submitResponse('form-0001', { q1: 'yes' })]),
  ).toEqual([[1, 'Datang? · Yes']]);
});

/*
 * Checks the logic behind the ledger's views without rendering anything: periods, chart bars, the
 * edit history, unconfirmed changes and the message after a send. Most cases build operations with
 * `cashBookOps`, turn them into a state with `stateOf` and pass that to the function under test.
 * Operations are applied in the order given, so edits have to follow the transaction they change.
 */
import { expect, test } from 'vitest';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { editTransaction, voidTransaction } from '#/spaces/core/ops/builders';
import { HISTORY_LENGTH } from '#/spaces/core/ops/limits';
import { SpaceOpError } from '#/spaces/core/ops/opFormat';
import type { PendingOp } from '#/spaces/core/sync/types';
import { cashBookOps, stateOf } from '#test/spaceSeed';
import { auditTrail } from './detail/auditTrail';
import { sendOps, unconfirmedIds } from './frame/sending';
import { netBars } from './overview/summaries';
import { customPeriod, periodLabel, periodOf, setKind, stepPeriod } from './period/period';

test('periods keep their place when stepped or changed in kind', () => {
  const today = '2026-06-15';
  // A custom period steps by its own length: 1 to 10 March is ten days, so one step back gives 19
  // to 28 February.
  const february = stepPeriod(customPeriod({ from: '2026-03-01', to: '2026-03-10' }), -1);
  expect(periodOf(february)).toEqual({ from: '2026-02-19', to: '2026-02-28' });
  // Going from a custom period to a month starts at today, here in June, and not at the custom
  // dates.
  expect(setKind(february, 'month', today)).toEqual({ kind: 'month', anchor: today });
  // Stepping on from 31 December must land in January without skipping a short month. The week
  // chosen next is the one around 1 January, not today's, and a custom period takes over the
  // month's exact range.
  const january = stepPeriod({ kind: 'month', anchor: '2025-12-31' }, 1);
  expect(periodLabel(setKind(january, 'week', today), 'en')).toBe('Dec 29, 2025 - Jan 4, 2026');
  expect(periodOf(setKind(january, 'custom', today))).toEqual(periodOf(january));
});

// The three rows sit at the edges of the rule: 31 days still give a bar per day, 32 days switch to
// months, and 30 months are cut to the latest 24, which start at 2024-01.
test.each([
  ['2025-12-01', '2025-12-31', 31, '2025-12-01'],
  ['2025-11-30', '2025-12-31', 2, '2025-11'],
  ['2023-07-01', '2025-12-31', 24, '2024-01'],
])('the chart from %s to %s has %i bars', (from, to, count, firstKey) => {
  const bars = netBars(stateOf('ledger', cashBookOps(3)), { from, to }, 'IDR');
  expect([bars.length, bars[0]!.key]).toEqual([count, firstKey]);
  // The sum is -4000 in every case, so no transaction may be lost or counted twice whichever size
  // the bars have.
  expect(bars.reduce((sum, { net }) => sum + net, 0)).toBe(1000 - 2000 - 3000);
});

test('the history shows what each edit changed a field to', () => {
  const ops = cashBookOps(1);
  const { id } = ops[1]!;
  const edits = [{ amount: 5, note: 'Cash' }, { note: null }, { amount: 7 }];
  const state = stateOf('ledger', [...ops, ...edits.map((fields) => editTransaction(id, fields))]);
  // The first item stands for the creation and has no changes. Each later one is compared with the
  // value before it: the last amount goes from 5 to 7, although the edit in between touched just
  // the note.
  expect(auditTrail(state.txns.get(id)!).map(({ changes }) => changes)).toEqual([
    [],
    [
      { field: 'amount', before: 1000, after: 5 },
      { field: 'note', before: null, after: 'Cash' },
    ],
    [{ field: 'note', before: 'Cash', after: undefined }],
    [{ field: 'amount', before: 5, after: 7 }],
  ]);
});

test('voids and edits count as waiting, also when the history is full', () => {
  const book = cashBookOps(3);
  const [edited, voided] = [book[1]!.id, book[2]!.id];
  // These edits fill the history up to its limit, so the pending edit has to be noticed even if
  // the history can't grow any longer.
  const stored = [
    ...book,
    ...Array.from({ length: HISTORY_LENGTH }, (_, n) => editTransaction(edited, { amount: n + 1 })),
  ];
  // Applied to the first state and not to the second. The book's other transaction is equal in
  // both and must stay out of the result.
  const pending = [editTransaction(edited, { amount: 99 }), voidTransaction(voided)];
  expect(
    unconfirmedIds(stateOf('ledger', [...stored, ...pending]), stateOf('ledger', stored)),
  ).toEqual(new Set([edited, voided]));
});

// An undefined key means that no message is expected, as for a send that merely failed. A
// rejection is reported by its error, and a thrown error by its kind.
test.each<[Partial<PendingOp> | Error, TextKey | undefined]>([
  [{ status: 'failed' }, undefined],
  [{ status: 'rejected', error: 'forbidden' }, 'shared.space.err.readOnly'],
  [{ status: 'rejected', error: 'other' }, 'shared.space.err.invalid'],
  [new SpaceOpError({ '': 'too_large' }), 'shared.space.err.tooLarge'],
  [new Error('stopped'), 'shared.space.err.failed'],
])('the answer %o to a send is reported as %s', async (answer, key) => {
  // Errors in the table are thrown and the rest are returned, so one table covers both ways in
  // which a send can end.
  const send = async () =>
    answer instanceof Error ? Promise.reject(answer) : (answer as PendingOp);
  expect(await sendOps(send, cashBookOps(1))).toBe(key && t(key));
});

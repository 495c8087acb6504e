/*
 * These tests check the searches, totals and debts of a cash book on states built from operations.
 * One shared book mixes plain, voided and transfer transactions, so each query has something to
 * leave out. The debt test builds its own list of operations and then appends a repayment to it.
 */
import { expect, test } from 'vitest';
import {
  createAccount,
  createCategory,
  createTransaction,
  transferOps,
  voidTransaction,
} from '#/spaces/core/ops/builders';
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import { stateOf } from '#test/spaceSeed';
import { computeDebts, equalSplit, settleUpFields, simplifyDebts } from './debts';
import { balancesByAccount, dailyNet, totalsByCategory, totalsForRange } from './totals';
import { queryTransactions, type TxnQuery } from './transactionQueries';

const cash = { accountId: 'cash-001', currency: 'IDR' };
const bank = { accountId: 'bank-001', currency: 'IDR' };
/**
 * `as const` keeps 'out' as a literal type, which the direction field needs.
 */
const base = {
  date: '2025-01-02',
  description: 'Entry',
  amount: 10,
  direction: 'out',
  ...cash,
} as const;
const txn = (id: string, fields: EntityFields['txn']) =>
  createTransaction({ ...base, ...fields }, id);
const accounts = [
  createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR', openingBalance: 100 }, 'cash-001'),
  createAccount({ name: 'Bank', kind: 'bank', currency: 'IDR' }, 'bank-001'),
];

/**
 * The wage names a category that doesn't exist, the error is voided, and the transfer adds one
 * transaction to each account.
 */
const book = stateOf('ledger', [
  ...accounts,
  createCategory({ name: 'Food', kind: 'expense' }, 'food-001'),
  txn('the-lunch', { amount: 30, categoryId: 'food-001' }),
  txn('the-wage', { date: '2025-01-01', amount: 50, direction: 'in', categoryId: 'deleted-one' }),
  txn('the-error', { amount: 999 }),
  voidTransaction('the-error'),
  ...transferOps(
    { date: '2025-01-03', description: 'Save', amount: 40, from: cash, to: bank },
    { out: 'side-out', in: 'side-in-' },
  ).ops,
]);

// The empty search folds the transfer into its outgoing side, but a search of the bank account
// finds only the incoming side and shows that. Asking for 'out' leaves the transfer away, and '
// FOOD ' matches the category's name despite its spaces and capitals.
test.each<[TxnQuery, string[]]>([
  [{}, ['side-out', 'the-lunch', 'the-wage']],
  [{ voided: true, direction: 'out' }, ['the-error', 'the-lunch']],
  [{ accountId: 'bank-001' }, ['side-in-']],
  [{ direction: 'transfer' }, ['side-out']],
  [{ q: ' FOOD ' }, ['the-lunch']],
])('the search %j', (query, ids) => {
  expect(queryTransactions(book, null, query).map(({ id }) => id)).toEqual(ids);
});

test('transfers move only balances, and voided transactions count nowhere', () => {
  // Cash is 100 - 30 + 50 - 40 = 80, and the bank starts from 0 and receives 40.
  expect(balancesByAccount(book).map(({ balance }) => balance)).toEqual([80, 40]);
  // The last date is included: the wage of that day makes 100 + 50 = 150.
  expect(balancesByAccount(book, '2025-01-01').map(({ balance }) => balance)).toEqual([150, 0]);
  expect([...totalsForRange(book)]).toEqual([
    ['IDR', { income: 50, expense: 30, net: 20, count: 2 }],
  ]);
  // Only the transfer falls in this range, so there is no entry for the currency at all, not one
  // with zeros.
  expect(totalsForRange(book, { from: '2025-01-03', to: '2025-01-09' }).size).toBe(0);
  // The wage falls under the empty id because its category is missing, and comes first because 50
  // is larger than 30.
  expect(totalsByCategory(book).get('IDR')).toEqual([
    { categoryId: '', income: 50, expense: 0 },
    { categoryId: 'food-001', income: 0, expense: 30 },
  ]);
  expect(dailyNet(book).get('IDR')).toEqual([
    { date: '2025-01-01', net: 50 },
    { date: '2025-01-02', net: -30 },
  ]);
});

test('debts are netted, simplified and settled', () => {
  // 100 splits into 34, 33 and 33; the payer's own 33 is left out.
  expect(equalSplit(100, ['a', 'b', 'payer'], 'payer').map(({ share }) => share)).toEqual([34, 33]);
  // A payer who isn't listed is put first, so 2 splits into 1, 1 and 0, and the zero share of b is
  // dropped.
  expect(equalSplit(2, ['a', 'b'], 'payer')).toEqual([{ userId: 'a', share: 1 }]);
  const owes = (userId: string, paidBy: string, share: number) =>
    txn(`${userId}-owes-${paidBy}`, { paidBy, splitWith: [{ userId, share }] });
  const ops = [
    ...accounts,
    owes('a', 'b', 14),
    owes('b', 'a', 4),
    owes('b', 'c', 10),
    owes('d', 'a', 7),
    voidTransaction('d-owes-a'),
  ];
  const debt = (from: string, to: string, amount: number) => ({
    from,
    to,
    currency: 'IDR',
    amount,
  });
  // Between a and b, 14 - 4 leaves 10, and the voided debt of d is gone.
  const debts = computeDebts(stateOf('ledger', ops));
  expect(debts).toEqual([debt('a', 'b', 10), debt('b', 'c', 10)]);
  // b is owed 10 and owes 10, which cancels out, so a pays c directly.
  expect(simplifyDebts(debts)).toEqual([debt('a', 'c', 10)]);

  // Paying 13 on a debt of 10 turns the pair around, and b then owes a 3.
  const overpaid = createTransaction(
    settleUpFields({ ...base, amount: 13, debtor: 'a', creditor: 'b' }),
  );
  expect(computeDebts(stateOf('ledger', [...ops, overpaid]))).toEqual([
    debt('b', 'c', 10),
    debt('b', 'a', 3),
  ]);
});

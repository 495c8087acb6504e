/**
 * Balances and totals of a cash book, always for each currency apart. Voided transactions count
 * nowhere; transfers move balances but are neither income nor expense.
 */
import type { LedgerAccount, LedgerState, Transaction } from '#/spaces/core/types';
import type { YmdRange } from '#/spaces/core/values/dates';
import { byId, compareText } from '#/spaces/core/values/order';
import { filterTransactions, signedAmount, type TxnFilters } from './transactionQueries';

export interface AccountBalance {
  account: LedgerAccount;
  currency: string;
  balance: number;
}

export interface PeriodTotals {
  income: number;
  expense: number;
  net: number;
  count: number;
}

export interface CategoryTotal {
  /** Empty for transactions without a category, or with a deleted one. */
  categoryId: string;
  income: number;
  expense: number;
}

export interface DailyNet {
  date: string;
  net: number;
}

/** In the order of the keys, so that the result doesn't depend on how the state was loaded. */
function groupBy(txns: Transaction[], keyOf: (txn: Transaction) => string) {
  const groups = new Map<string, Transaction[]>();
  for (const txn of txns) {
    const group = groups.get(keyOf(txn));
    if (group) group.push(txn);
    else groups.set(keyOf(txn), [txn]);
  }
  return [...groups].sort(([a], [b]) => compareText(a, b));
}

function totalsOf(txns: Transaction[]): PeriodTotals {
  let income = 0;
  let expense = 0;
  for (const { direction, amount } of txns) {
    if (direction === 'in') income += amount;
    else expense += amount;
  }
  return { income, expense, net: income - expense, count: txns.length };
}

function perCurrency<T>(
  state: LedgerState,
  range: YmdRange | null | undefined,
  summarize: (txns: Transaction[]) => T,
  filters?: TxnFilters,
): Map<string, T> {
  const txns = filterTransactions(state, range, { ...filters, transfers: false });
  const groups = groupBy(txns, ({ currency }) => currency);
  return new Map(groups.map(([currency, group]) => [currency, summarize(group)]));
}

/** Every account, archived ones last, with its balance at the end of `lastDate`. */
export function balancesByAccount(state: LedgerState, lastDate?: string | null): AccountBalance[] {
  const sums = new Map<string, number>();
  for (const txn of filterTransactions(state, lastDate ? { from: '', to: lastDate } : undefined)) {
    sums.set(txn.accountId, (sums.get(txn.accountId) ?? 0) + signedAmount(txn));
  }
  return [...state.accounts.values()]
    .sort(
      (a, b) => Number(a.archived) - Number(b.archived) || a.createdAt - b.createdAt || byId(a, b),
    )
    .map((account) => ({
      account,
      currency: account.currency,
      balance: account.openingBalance + (sums.get(account.id) ?? 0),
    }));
}

export const totalsForRange = (state: LedgerState, range?: YmdRange | null, filters?: TxnFilters) =>
  perCurrency(state, range, totalsOf, filters);

/** The largest categories first. */
export function totalsByCategory(state: LedgerState, range?: YmdRange | null) {
  const bucketOf = ({ categoryId }: Transaction) =>
    categoryId && state.categories.has(categoryId) ? categoryId : '';
  const size = ({ income, expense }: CategoryTotal) => income + expense;
  return perCurrency(state, range, (txns) =>
    groupBy(txns, bucketOf)
      .map(([categoryId, group]): CategoryTotal => {
        const { income, expense } = totalsOf(group);
        return { categoryId, income, expense };
      })
      .sort((a, b) => size(b) - size(a) || compareText(a.categoryId, b.categoryId)),
  );
}

/** Only days with transactions, oldest first. */
export const dailyNet = (state: LedgerState, range?: YmdRange | null) =>
  perCurrency(state, range, (txns) =>
    groupBy(txns, ({ date }) => date).map(
      ([date, group]): DailyNet => ({ date, net: totalsOf(group).net }),
    ),
  );

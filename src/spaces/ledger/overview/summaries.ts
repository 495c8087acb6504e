/** The figures of the overview, always for each currency apart. */
import {
  type AccountBalance,
  balancesByAccount,
  dailyNet,
  type PeriodTotals,
  totalsByCategory,
  totalsForRange,
} from '#/spaces/core/ledger/totals';
import type { LedgerState } from '#/spaces/core/types';
import { addDays, daysBetween, type YmdRange } from '#/spaces/core/values/dates';
import { compareText } from '#/spaces/core/values/order';
import { categoryName, defaultCurrency } from '#/spaces/ledger/records';
import { shiftMonth } from '#/ui/fields/calendar';

/**
 * The longest range drawn by day. From 32 days on, the bars stand for months.
 */
const MAX_DAY_BARS = 31;
const MAX_MONTH_BARS = 24;

export interface CurrencySummary extends PeriodTotals {
  currency: string;
}

/** The most used currency first. There is always at least one row. */
export function summaryByCurrency(state: LedgerState, range: YmdRange): CurrencySummary[] {
  // Each entry of the map becomes a row, with its key as the currency.
  const rows = Array.from(totalsForRange(state, range), ([currency, sums]) => ({
    currency,
    ...sums,
  }));
  // The fallback row lets callers draw a card of zeros without a case of their own for an empty
  // period.
  if (rows.length === 0)
    return [{ currency: defaultCurrency(state), income: 0, expense: 0, net: 0, count: 0 }];
  // Equal counts fall back to the currency code, so the order does not depend on that of the map.
  return rows.sort((a, b) => b.count - a.count || compareText(a.currency, b.currency));
}

export interface BalanceGroup {
  currency: string;
  total: number;
  accounts: AccountBalance[];
}

/** Archived accounts are left out. */
export function balanceGroups(state: LedgerState): BalanceGroup[] {
  const groups = new Map<string, BalanceGroup>();
  for (const row of balancesByAccount(state)) {
    if (row.account.archived) continue;
    // A group is created at the first active account of its currency, so no group is empty and
    // each total adds amounts of one currency only.
    const group = groups.get(row.currency) ?? { currency: row.currency, total: 0, accounts: [] };
    group.total += row.balance;
    group.accounts.push(row);
    groups.set(row.currency, group);
  }
  // The currency with the most accounts comes first, whatever the totals, since amounts in
  // different currencies cannot be ranked.
  return [...groups.values()].sort(
    (a, b) => b.accounts.length - a.accounts.length || compareText(a.currency, b.currency),
  );
}

export type Flow = 'expense' | 'income';

export interface TopCategory {
  categoryId: string;
  name: string;
  amount: number;
  /** Of the largest category. */
  fraction: number;
  /** Of all categories, also those beyond the limit. */
  percent: number;
}

export function topCategories(
  state: LedgerState,
  range: YmdRange,
  currency: string,
  flow: Flow,
  fallbackName: string,
  limit = 5,
): TopCategory[] {
  // A currency without entries gives an empty list. Only amounts above 0 remain, so wherever a row
  // is left, both the total and the first amount are safe to divide by.
  const rows = (totalsByCategory(state, range).get(currency) ?? [])
    .map((row) => ({ categoryId: row.categoryId, amount: row[flow] }))
    .filter(({ amount }) => amount > 0)
    .sort((a, b) => b.amount - a.amount || compareText(a.categoryId, b.categoryId));
  // Summed before the cut to the limit. With 50, 20, 10, 10, 5 and 5, the five rows shown add up
  // to 95%, not 100%.
  const total = rows.reduce((sum, { amount }) => sum + amount, 0);
  return rows.slice(0, limit).map((row) => ({
    ...row,
    name: categoryName(state, row.categoryId) ?? fallbackName,
    fraction: row.amount / rows[0]!.amount,
    percent: Math.round((row.amount * 100) / total),
  }));
}

export interface NetBar {
  /** A day, or a month as "YYYY-MM". */
  key: string;
  net: number;
}

function barKeys({ from, to }: YmdRange): string[] {
  // Both ends belong to the range: the 1st to the 31st are 30 days apart but give 31 bars.
  const days = daysBetween(from, to) + 1;
  if (days <= MAX_DAY_BARS) return Array.from({ length: days }, (_, day) => addDays(from, day));
  // Walks back from the last month, drops months before the first, then turns the list oldest
  // first. 2024-11-15 to 2025-02-10 gives 2024-11, 2024-12, 2025-01 and 2025-02. The text
  // comparison works because the year comes first and months have two digits.
  return Array.from({ length: MAX_MONTH_BARS }, (_, back) => shiftMonth(to, -back).slice(0, 7))
    .filter((month) => month >= from.slice(0, 7))
    .reverse();
}

export function netBars(state: LedgerState, range: YmdRange, currency: string): NetBar[] {
  const days = dailyNet(state, range).get(currency) ?? [];
  // A key is a full date or the start of one, so the same prefix test serves days and months. A
  // key without a matching date gets a net of 0 and keeps its place.
  return barKeys(range).map((key) => ({
    key,
    net: days.reduce((sum, { date, net }) => (date.startsWith(key) ? sum + net : sum), 0),
  }));
}

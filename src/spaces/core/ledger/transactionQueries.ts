/** Lists and searches the transactions of a cash book. */
import type { Direction, LedgerState, Transaction } from '#/spaces/core/types';
import { inRange, type YmdRange } from '#/spaces/core/values/dates';
import { byId, compareText, recordsWhere } from '#/spaces/core/values/order';
import { searchFor } from '#/spaces/core/values/texts';

/**
 * The filters are combined with "and", and one that is left out or empty restricts nothing, except
 * that voided transactions need `voided` to be true.
 */
export interface TxnFilters {
  accountId?: string;
  categoryId?: string;
  currency?: string;
  direction?: Direction;
  /** False leaves both sides of transfers out. */
  transfers?: boolean;
  /** True includes voided transactions. */
  voided?: boolean;
}

/**
 * Here a direction can also be 'transfer', which `queryTransactions` must translate because no
 * stored transaction has that direction.
 */
export interface TxnQuery extends Pick<TxnFilters, 'accountId' | 'categoryId' | 'voided'> {
  q?: string;
  direction?: Direction | 'transfer';
}

export const noQuery: Readonly<TxnQuery> = {};

/**
 * A text of nothing but spaces doesn't count as a search.
 */
export const queryActive = ({ q, accountId, categoryId, direction, voided }: TxnQuery) =>
  Boolean(accountId || categoryId || direction || voided || q?.trim());

export const isTransfer = (txn: Transaction) => Boolean(txn.transferGroupId);
/**
 * The test is against undefined, so a time of 0 would still mean voided.
 */
export const isVoided = (txn: Transaction) => txn.voidedAt !== undefined;
/**
 * An outgoing 30 becomes -30, so a balance is the opening balance plus the sum of these.
 */
export const signedAmount = ({ direction, amount }: Transaction) =>
  direction === 'in' ? amount : -amount;

/** Unsorted, for sums that need no order. */
export function filterTransactions(
  state: LedgerState,
  range?: YmdRange | null,
  filters: TxnFilters = {},
) {
  const { accountId, categoryId, currency, direction, transfers = true, voided } = filters;
  // `voided` adds the voided transactions to the others; it doesn't select them alone.
  return recordsWhere(
    state.txns,
    (txn) =>
      (voided || !isVoided(txn)) &&
      (!range || inRange(txn.date, range)) &&
      (!accountId || txn.accountId === accountId) &&
      (!categoryId || txn.categoryId === categoryId) &&
      (!currency || txn.currency === currency) &&
      (!direction || txn.direction === direction) &&
      (transfers || !isTransfer(txn)),
  );
}

/**
 * The creation time and then the id break ties within a day, so the order is the same however the
 * state was loaded.
 */
const oldestFirst = (a: Transaction, b: Transaction) =>
  compareText(a.date, b.date) || a.createdAt - b.createdAt || byId(a, b);

export function listTransactions(
  state: LedgerState,
  range?: YmdRange | null,
  filters?: TxnFilters,
  newestFirst = true,
): Transaction[] {
  // Reversing the full order also turns the ties around, so within a day the latest created comes
  // first.
  const sorted = filterTransactions(state, range, filters).sort(oldestFirst);
  return newestFirst ? sorted.reverse() : sorted;
}

/** A transfer shows as its outgoing side, or as the incoming one when only that was found. */
function oneRowPerTransfer(txns: Transaction[]): Transaction[] {
  // Outgoing transactions that aren't transfers put undefined into this set, which does no harm
  // because those without a group are kept before the lookup.
  const withOutSide = new Set(
    txns.filter((txn) => txn.direction === 'out').map((txn) => txn.transferGroupId),
  );
  const shown = new Set<string>();
  return txns.filter(({ transferGroupId: group, direction }) => {
    if (!group) return true;
    // An incoming side gives way even when it comes before its outgoing side in the list, which is
    // why the set is filled first.
    if (shown.has(group) || (direction === 'in' && withOutSide.has(group))) return false;
    shown.add(group);
    return true;
  });
}

/** The search of the transactions tab, newest first. */
export function queryTransactions(
  state: LedgerState,
  range: YmdRange | null | undefined,
  { q, direction, ...filters }: TxnQuery,
): Transaction[] {
  const onlyTransfers = direction === 'transfer';
  // 'in' and 'out' mean real income and spending, so they shut transfers out. For 'transfer' or no
  // direction nothing is added here.
  const oneWay = direction && !onlyTransfers ? { direction, transfers: false } : undefined;
  const search = searchFor(q);
  const textsOf = (txn: Transaction) => [
    txn.description,
    txn.note,
    txn.counterparty,
    state.accounts.get(txn.accountId)?.name,
    txn.categoryId && state.categories.get(txn.categoryId)?.name,
  ];
  // Matching comes before the folding into rows. A search for the receiving account's name may
  // match only the incoming side, which would already be gone if the rows were folded first.
  const found = listTransactions(state, range, { ...filters, ...oneWay }).filter(
    (txn) => (!onlyTransfers || isTransfer(txn)) && (!search || search(textsOf(txn))),
  );
  return oneRowPerTransfer(found);
}

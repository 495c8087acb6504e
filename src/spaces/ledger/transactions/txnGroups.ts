/** Transactions that belong together: those of one day, and the two sides of a transfer. */
import { isTransfer, isVoided, signedAmount } from '#/spaces/core/ledger/transactionQueries';
import type { LedgerState, Transaction } from '#/spaces/core/types';

export interface DayGroup {
  date: string;
  items: Transaction[];
  /** By currency. Transfers and voided transactions don't count. */
  net: Map<string, number>;
}

/** The list must be sorted by date. */
export function groupByDay(txns: readonly Transaction[]): DayGroup[] {
  const groups: DayGroup[] = [];
  for (const txn of txns) {
    const { date, currency } = txn;
    if (groups.at(-1)?.date !== date) groups.push({ date, items: [], net: new Map() });
    const { items, net } = groups.at(-1)!;
    items.push(txn);
    if (!isTransfer(txn) && !isVoided(txn))
      net.set(currency, (net.get(currency) ?? 0) + signedAmount(txn));
  }
  return groups;
}

export interface TransferSides {
  from: Transaction;
  to: Transaction;
}

/** Reads the book once, so that a list needn't search it for every row. */
export function indexTransfers({ txns }: LedgerState) {
  const groups = new Map<string | undefined, Partial<TransferSides>>();
  txns.forEach((txn) => {
    if (!isTransfer(txn)) return;
    const sides = groups.get(txn.transferGroupId) ?? {};
    sides[txn.direction === 'out' ? 'from' : 'to'] ??= txn;
    groups.set(txn.transferGroupId, sides);
  });
  return ({ transferGroupId }: Transaction): TransferSides | undefined => {
    const { from, to } = groups.get(transferGroupId) ?? {};
    return from && to && { from, to };
  };
}

/**
 * Whether only one of the two accounts counts the money. It happens when the server refuses one of
 * a transfer's two operations, and while the second one is still on its way.
 */
export const isHalfTransfer = (txn: Transaction, sides?: TransferSides) =>
  isTransfer(txn) && !isVoided(txn) && (!sides || isVoided(sides.from) || isVoided(sides.to));

/** Undefined unless the book holds both sides. */
export const transferSides = (state: LedgerState, txn: Transaction) =>
  isTransfer(txn) ? indexTransfers(state)(txn) : undefined;

/** Shared expenses and who owes whom. Debts are kept for each currency and never converted. */
import type { UserId } from '#/base/ids';
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import type { Direction, LedgerState, Share } from '#/spaces/core/types';
import { splitAmount } from '#/spaces/core/values/money';
import { compareText } from '#/spaces/core/values/order';
import { filterTransactions } from './transactionQueries';

export interface Debt {
  from: string;
  to: string;
  currency: string;
  amount: number;
}

export interface SettleUp {
  date: string;
  description: string;
  amount: number;
  currency: string;
  direction?: Direction;
  accountId: string;
  debtor: string;
  creditor: string;
  settlesDebtId?: string;
}

const compareDebts = (a: Debt, b: Debt) =>
  compareText(a.currency, b.currency) ||
  b.amount - a.amount ||
  compareText(a.from, b.from) ||
  compareText(a.to, b.to);

/** What everybody but the payer owes. The payer always takes a part. */
export function equalSplit(amount: number, userIds: readonly UserId[], payer: string): Share[] {
  const people = userIds.includes(payer) ? userIds : [payer, ...userIds];
  return splitAmount(amount, people.length)
    .map((share, index) => ({ userId: people[index]!, share }))
    .filter(({ userId, share }) => userId !== payer && share > 0);
}

/** At most one debt for each pair of people and currency. */
export function computeDebts(state: LedgerState): Debt[] {
  // Each pair is kept from the lower id to the higher one, with a signed amount.
  const pairs = new Map<string, Debt>();
  function owe(debtor: string, creditor: string, currency: string, amount: number) {
    if (debtor === creditor) return;
    const [from, to] = debtor < creditor ? [debtor, creditor] : [creditor, debtor];
    const key = JSON.stringify([currency, from, to]);
    const pair = pairs.get(key) ?? { from, to, currency, amount: 0 };
    pair.amount += from === debtor ? amount : -amount;
    pairs.set(key, pair);
  }

  for (const txn of filterTransactions(state)) {
    const payer = txn.paidBy ?? txn.createdBy;
    if (txn.payTo) owe(payer, txn.payTo, txn.currency, -txn.amount);
    else if (txn.direction === 'out') {
      for (const { userId, share } of txn.splitWith ?? []) owe(userId, payer, txn.currency, share);
    }
  }
  return [...pairs.values()]
    .filter(({ amount }) => amount !== 0)
    .map((pair) =>
      pair.amount > 0 ? pair : { ...pair, from: pair.to, to: pair.from, amount: -pair.amount },
    )
    .sort(compareDebts);
}

/** By currency and user id: positive for what a person is owed, negative for what they owe. */
export function netPositions(debts: readonly Debt[]): Map<string, Map<string, number>> {
  const byCurrency = new Map<string, Map<string, number>>();
  for (const { from, to, currency, amount } of debts) {
    const positions = byCurrency.get(currency) ?? new Map<string, number>();
    positions.set(to, (positions.get(to) ?? 0) + amount);
    positions.set(from, (positions.get(from) ?? 0) - amount);
    byCurrency.set(currency, positions);
  }
  return byCurrency;
}

function largestFirst(positions: Map<string, number>, sign: 1 | -1) {
  return Array.from(positions, ([userId, position]) => ({ userId, left: sign * position }))
    .filter(({ left }) => left > 0)
    .sort((a, b) => b.left - a.left || compareText(a.userId, b.userId));
}

/** Fewer payments that settle the same positions: the largest debtor pays the largest creditor. */
export function simplifyDebts(debts: readonly Debt[]): Debt[] {
  const payments: Debt[] = [];
  for (const [currency, positions] of netPositions(debts)) {
    const creditors = largestFirst(positions, 1);
    const debtors = largestFirst(positions, -1);
    while (creditors[0] && debtors[0]) {
      const [creditor, debtor] = [creditors[0], debtors[0]];
      const amount = Math.min(creditor.left, debtor.left);
      payments.push({ from: debtor.userId, to: creditor.userId, currency, amount });
      creditor.left -= amount;
      debtor.left -= amount;
      if (creditor.left === 0) creditors.shift();
      if (debtor.left === 0) debtors.shift();
    }
  }
  return payments.sort(compareDebts);
}

/** The fields of the transaction that records a repayment. */
export function settleUpFields(input: SettleUp): EntityFields['txn'] {
  const {
    date,
    description,
    amount,
    currency,
    direction = 'out',
    accountId,
    settlesDebtId,
  } = input;
  return {
    date,
    description,
    amount,
    currency,
    direction,
    accountId,
    paidBy: input.debtor,
    payTo: input.creditor,
    ...(settlesDebtId && { settlesDebtId }),
  };
}

/** Who owes whom, as the debts tab lists it. */
import type { UserId } from '#/base/ids';
import { computeDebts, type Debt, netPositions, simplifyDebts } from '#/spaces/core/ledger/debts';
import type { LedgerState } from '#/spaces/core/types';
import { compareText } from '#/spaces/core/values/order';

export interface DebtLine extends Debt {
  mineToPay: boolean;
  mineToGet: boolean;
}

export function debtLines(state: LedgerState, meId: UserId, isSimplified: boolean): DebtLine[] {
  const debts = computeDebts(state);
  return (isSimplified ? simplifyDebts(debts) : debts).map((debt) => ({
    ...debt,
    mineToPay: debt.from === meId,
    mineToGet: debt.to === meId,
  }));
}

export interface CurrencyPositions {
  currency: string;
  /** A positive net is owed to the user. */
  rows: { userId: UserId; net: number }[];
}

/** Only people, and currencies, with something open. */
export const positions = (state: LedgerState): CurrencyPositions[] =>
  Array.from(netPositions(computeDebts(state)), ([currency, nets]) => ({
    currency,
    rows: Array.from(nets, ([userId, net]) => ({ userId, net }))
      .filter(({ net }) => net !== 0)
      .sort((a, b) => b.net - a.net || compareText(a.userId, b.userId)),
  })).filter(({ rows }) => rows.length > 0);

/** The repayment of a debt, which is recorded as an ordinary transaction. */
import { storedText, t } from '#/i18n/t';
import { type Debt, settleUpFields } from '#/spaces/core/ledger/debts';
import { filterTransactions } from '#/spaces/core/ledger/transactionQueries';
import { createTransaction } from '#/spaces/core/ops/builders';
import type { FieldErrors } from '#/spaces/core/ops/opFormat';
import { OUTDATED } from '#/spaces/core/sync/types';
import type { LedgerState } from '#/spaces/core/types';
import { buildIfValid, type FormResult } from '#/spaces/ledger/form/formResult';
import type { LedgerContext } from '#/spaces/ledger/ledgerContext';
import { amountText, inlineMoneyText, readAmount } from '#/spaces/ledger/money/moneyText';
import { activeAccounts } from '#/spaces/ledger/records';

export interface SettleForm {
  accountId: string;
  date: string;
  amount: string;
  description: string;
}

/** A debt as it was when its sheet opened. */
export interface DebtToSettle extends Debt {
  repaidBefore: number;
}

const repaid = ({ from, to, currency }: Debt, state: LedgerState) =>
  filterTransactions(state, null, { currency })
    .filter(({ paidBy, createdBy, payTo }) => payTo === to && (paidBy ?? createdBy) === from)
    .reduce((sum, { amount }) => sum + amount, 0);

export const debtToSettle = (debt: Debt, state: LedgerState): DebtToSettle => ({
  ...debt,
  repaidBefore: repaid(debt, state),
});

export const debtText = ({ from, to, amount, currency }: Debt, { nameOf, lang }: LedgerContext) =>
  t('mob.ledger.debtLine', {
    from: nameOf(from),
    to: nameOf(to),
    amount: inlineMoneyText(amount, currency, lang),
  });

export const settleFormOf = (
  { from, to, amount, currency }: Debt,
  {
    state,
    today,
    lang,
    storedNameOf,
  }: Pick<LedgerContext, 'state' | 'today' | 'lang' | 'storedNameOf'>,
): SettleForm => ({
  accountId: activeAccounts(state, currency)[0]?.id ?? '',
  date: today,
  amount: amountText(amount, currency, lang),
  description: storedText('mob.ledger.settleDesc', {
    from: storedNameOf(from),
    to: storedNameOf(to),
  }),
});

/**
 * A part of the debt may be repaid, but not more than it. Both sides often record the same repayment,
 * and the second one would turn the debt around. Expenses recorded meanwhile don't count, because the
 * money was paid all the same.
 */
export function buildSettleOps(
  form: SettleForm,
  debt: DebtToSettle,
  { state, meId }: Pick<LedgerContext, 'state' | 'meId'>,
): FormResult {
  const { from: debtor, to: creditor, currency } = debt;
  const amount = readAmount(form.amount, currency) ?? 0;
  const errors: FieldErrors = {};
  if (!state.accounts.has(form.accountId)) errors.accountId = 'required';
  if (amount <= 0 || amount > debt.amount) errors.amount = 'bad_amount';
  else if (amount > debt.amount - (repaid(debt, state) - debt.repaidBefore)) errors.form = OUTDATED;
  if (!form.description.trim()) errors.description = 'required';
  const direction = creditor === meId ? 'in' : 'out';
  return buildIfValid(errors, () => [
    createTransaction(settleUpFields({ ...form, amount, currency, direction, debtor, creditor })),
  ]);
}

/** Checks a transaction form and turns it into operations. A field keeps its first error. */
import type { UserId } from '#/base/ids';
import { isVoided } from '#/spaces/core/ledger/transactionQueries';
import {
  type BuiltOp,
  createTransaction,
  editTransaction,
  transferOps,
} from '#/spaces/core/ops/builders';
import { checkFields, type EntityFields } from '#/spaces/core/ops/entityFields';
import type { FieldErrors } from '#/spaces/core/ops/opFormat';
import { OUTDATED } from '#/spaces/core/sync/types';
import type { Direction, LedgerAccount, LedgerState, Transaction } from '#/spaces/core/types';
import { isYmd } from '#/spaces/core/values/dates';
import { MAX_MINOR } from '#/spaces/core/values/money';
import { readAmount } from '#/spaces/ledger/money/moneyText';
import { buildIfValid, type FormResult } from './formResult';
import { splitShares, type TxnForm } from './txnForm';

type TxnFields = EntityFields['txn'];

/** One save in progress. The steps add to `errors`. */
interface Saving {
  form: TxnForm;
  state: LedgerState;
  meId: UserId;
  editing?: Transaction;
  /** The edited transaction as it is now. */
  current?: Transaction;
  account?: LedgerAccount;
  errors: FieldErrors;
}

export const hasCounterparty = (account?: LedgerAccount) =>
  account?.kind === 'receivable' || account?.kind === 'payable';

/** Gives 0 for an amount that is wrong. */
function takeAmount({ form, errors }: Saving, field: 'amount' | 'amountTo', currency: string) {
  const amount = readAmount(form[field], currency) ?? 0;
  if (amount > 0 && amount <= MAX_MINOR) return amount;
  errors[field] = form[field].trim() ? 'bad_amount' : 'required';
  return 0;
}

function buildTransfer(saving: Saving, amount: number): FormResult {
  const { form, state, account: from, errors } = saving;
  const to = state.accounts.get(form.toAccountId);
  if (!to) errors.toAccountId = 'required';
  else if (to === from) errors.toAccountId = 'same_account';
  if (!from || !to) return { ok: false, errors };
  const side = ({ id, currency }: LedgerAccount) => ({ accountId: id, currency });
  const request = {
    date: form.date,
    description: form.description.trim(),
    from: side(from),
    to: side(to),
    amount,
    amountTo:
      from.currency === to.currency ? undefined : takeAmount(saving, 'amountTo', to.currency),
    note: form.note.trim(),
  };
  return buildIfValid(errors, () => transferOps(request).ops);
}

function splitFields({ form, meId, editing, account, errors }: Saving, amount: number): TxnFields {
  // In a repayment `paidBy` is the debtor, and has nothing to do with a split.
  if (editing?.payTo) return {};
  const { split } = form;
  if (!split.on || form.direction !== 'out' || !account || amount === 0) {
    return editing?.splitWith ? { splitWith: null, paidBy: null } : {};
  }
  const result = splitShares(amount, account.currency, split);
  if ('error' in result) {
    errors.splitWith = result.error;
    return {};
  }
  // Without `paidBy`, the author counts as the payer.
  const isImplied = !editing?.paidBy && split.payer === (editing?.createdBy ?? meId);
  return { splitWith: result.shares, paidBy: isImplied ? null : split.payer };
}

const json = (value: unknown) => JSON.stringify(value ?? null);

/** What decides who owes what. If two members each change a part of it, the parts don't fit. */
const DEBT_FIELDS = ['amount', 'direction', 'splitWith', 'paidBy'] as const;

/** Whether both this form and somebody else have changed the debts of a bill since it was opened. */
function isOutdated(fields: TxnFields, { editing, current }: Saving) {
  if (!editing || !current) return false;
  const hasNewDebts = (next: TxnFields) =>
    DEBT_FIELDS.some((name) => json(next[name]) !== json(editing[name]));
  const isSplit = [editing, current, fields].some(({ splitWith }) => splitWith);
  return isSplit && hasNewDebts(current) && hasNewDebts({ ...editing, ...fields });
}

/** Only what differs is sent, so that another member's edit of other fields survives. */
function opsFor(fields: TxnFields, editing?: Transaction): BuiltOp[] {
  const changed = Object.entries(fields).filter(
    ([name, value]) => json(value) !== json(editing?.[name as keyof TxnFields]),
  );
  if (!editing) return [createTransaction(Object.fromEntries(changed))];
  return changed.length > 0 ? [editTransaction(editing.id, Object.fromEntries(changed))] : [];
}

function buildEntry(saving: Saving, direction: Direction, amount: number): FormResult {
  const { form, state, editing, account } = saving;
  const fields: TxnFields = {
    date: form.date,
    description: form.description.trim(),
    amount,
    currency: account?.currency ?? '',
    direction,
    accountId: form.accountId,
    categoryId: state.categories.has(form.categoryId) ? form.categoryId : null,
    note: form.note.trim() || null,
    counterparty: (hasCounterparty(account) && form.counterparty.trim()) || null,
    ...splitFields(saving, amount),
  };
  const errors = { ...checkFields('txn', fields, !editing), ...saving.errors };
  if (isOutdated(fields, saving)) errors.form = OUTDATED;
  return buildIfValid(errors, () => opsFor(fields, editing));
}

/** `editing` is the transaction as it was when the form opened. */
export function buildTxnOps(
  form: TxnForm,
  state: LedgerState,
  meId: UserId,
  editing?: Transaction,
): FormResult {
  const current = editing && state.txns.get(editing.id);
  if (editing && (!current || isVoided(current))) return { ok: false, errors: { form: 'voided' } };

  const errors: FieldErrors = {};
  const account = state.accounts.get(form.accountId);
  const saving: Saving = { form, state, meId, editing, current, account, errors };
  const amount = account ? takeAmount(saving, 'amount', account.currency) : 0;
  if (!account) errors.accountId = 'required';
  else if (editing && editing.currency !== account.currency) errors.accountId = 'other_currency';
  if (!isYmd(form.date)) errors.date = 'bad_date';
  if (!form.description.trim()) errors.description = 'required';

  return form.direction === 'transfer'
    ? buildTransfer(saving, amount)
    : buildEntry(saving, form.direction, amount);
}

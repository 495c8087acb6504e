/** An account while it is being typed, and the operation that saves it. */
import type { LocaleCode } from '#/i18n/locale';
import { createAccount, updateAccount } from '#/spaces/core/ops/builders';
import type { FieldErrors } from '#/spaces/core/ops/opFormat';
import type { LedgerAccount, LedgerState } from '#/spaces/core/types';
import type { AccountKind } from '#/spaces/core/values/kinds';
import { buildIfValid, type FormResult } from '#/spaces/ledger/form/formResult';
import {
  amountText,
  COMMON_CURRENCIES,
  readAmount,
  retypedAmount,
  typedCurrency,
} from '#/spaces/ledger/money/moneyText';
import { changedFields, defaultCurrency } from '#/spaces/ledger/records';

export interface AccountForm {
  name: string;
  kind: AccountKind;
  listedCurrency: string;
  /** The currency is `typedCode` instead of a listed one. */
  isOther: boolean;
  typedCode: string;
  opening: string;
}

export function accountFormOf(
  state: LedgerState,
  lang: LocaleCode,
  account?: LedgerAccount,
): AccountForm {
  const currency = account?.currency ?? defaultCurrency(state);
  const isOther = !COMMON_CURRENCIES.includes(currency);
  return {
    name: account?.name ?? '',
    kind: account?.kind ?? 'cash',
    listedCurrency: currency,
    isOther,
    typedCode: isOther ? currency : '',
    opening: account ? amountText(account.openingBalance, currency, lang) : '',
  };
}

export const currencyOf = ({ isOther, typedCode, listedCurrency }: AccountForm) =>
  isOther ? typedCurrency(typedCode) : listedCurrency;

/** The typed opening balance keeps its size in the new currency. */
export function withCurrency(
  form: AccountForm,
  choice: Partial<Pick<AccountForm, 'listedCurrency' | 'isOther' | 'typedCode'>>,
  lang: LocaleCode,
): AccountForm {
  const next = { ...form, ...choice };
  const opening = retypedAmount(form.opening, currencyOf(form), currencyOf(next), lang);
  return { ...next, opening };
}

/**
 * The field takes no minus sign, so a negative balance can only be the stored one, unedited. It is
 * then left as it is.
 */
export function buildAccountOps(form: AccountForm, account?: LedgerAccount): FormResult {
  const errors: FieldErrors = {};
  const currency = currencyOf(form);
  const opening = currency && form.opening.trim() ? readAmount(form.opening, currency) : 0;
  const fields = { name: form.name.trim(), kind: form.kind, openingBalance: opening ?? 0 };
  if (!currency) errors.currency = 'bad_currency';
  if (opening === null || (opening < 0 && opening !== account?.openingBalance)) {
    errors.openingBalance = 'bad_amount';
  }
  if (!fields.name) errors.name = 'required';
  return buildIfValid(errors, () => {
    if (!account) return [createAccount({ ...fields, currency })];
    const changed = changedFields(account, fields);
    return changed ? [updateAccount(account.id, changed)] : [];
  });
}

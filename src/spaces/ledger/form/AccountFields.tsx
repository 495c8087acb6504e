/** A transaction's account and, for a transfer, its destination and the amount that arrives. */
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import type { LedgerAccount } from '#/spaces/core/types';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { AmountField } from '#/spaces/ledger/money/AmountField';
import { retypedAmount } from '#/spaces/ledger/money/moneyText';
import { kindText } from '#/spaces/ledger/records';
import { Muted } from '#/ui/controls/texts';
import { PickRow } from '#/ui/fields/PickRow';
import type { Picker } from '#/ui/state/useOpenPicker';
import { errorText } from './formResult';
import type { Draft } from './formState';
import type { TxnForm } from './txnForm';

interface AccountFieldsProps {
  draft: Draft<TxnForm>;
  picker: Picker;
  /**
   * The accounts that can be picked. The form's current account may be missing from it.
   */
  accounts: LedgerAccount[];
}

export function AccountFields({ draft, picker, accounts }: AccountFieldsProps) {
  const t = useT();
  const { state, lang } = useLedger();
  const { form, change, errors } = draft;
  // Either account is undefined until one has been picked. Both are the accounts before a change,
  // which is why the handlers below can still compare the old currency with the new one.
  const from = state.accounts.get(form.accountId);
  const to = state.accounts.get(form.toAccountId);
  const isTransfer = form.direction === 'transfer';
  // The form's own account stays on offer even when it has been archived.
  const offered = from && !accounts.includes(from) ? [from, ...accounts] : accounts;
  // The row's own text includes the currency, since that decides how the amounts are read. Without
  // an account it shows the prompt to pick one.
  const choice = (chosen: LedgerAccount | undefined, among: LedgerAccount[]) => ({
    value: chosen?.id,
    valueLabel: chosen ? `${isolate(chosen.name)} · ${chosen.currency}` : t('mob.ledger.pick'),
    options: among.map((one) => ({
      value: one.id,
      label: one.name,
      sub: `${kindText(one)} · ${one.currency}`,
    })),
  });
  // Amounts are kept as typed text, so a new account means handing that text over together with
  // the old and the new currency. `before` is undefined when no account was chosen yet.
  const retyped = (text: string, before: LedgerAccount | undefined, accountId: string) =>
    retypedAmount(text, before?.currency, state.accounts.get(accountId)?.currency, lang);
  // Everything that depends on the source account changes in a single call, so the form never
  // holds a new account next to amounts typed for the old one.
  function pickSource(accountId: string) {
    // Custom shares are in the currency of the source account, just like the amount, and have to
    // follow it.
    const shares = Object.entries(form.split.custom).map(([userId, share]) => [
      userId,
      retyped(share, from, accountId),
    ]);
    // An account can't transfer to itself. If the form goes from A to B and B is picked as the
    // source, the destination is cleared and has to be picked again.
    const toAccountId = form.toAccountId === accountId ? '' : form.toAccountId;
    change({
      accountId,
      amount: retyped(form.amount, from, accountId),
      toAccountId,
      amountTo: retyped(form.amountTo, to, toAccountId),
      split: { ...form.split, custom: Object.fromEntries(shares) },
    });
  }
  // The destination list leaves out the source account. The second amount is asked for only when
  // both accounts are known and their currencies differ; nothing is converted, so the user has to
  // enter what arrives.
  return (
    <>
      <PickRow
        label={t(isTransfer ? 'mob.ledger.fromAccount' : 'mob.ledger.account')}
        {...choice(from, offered)}
        onPick={pickSource}
        error={errorText(errors.accountId)}
        {...picker('account')}
      />
      {isTransfer && (
        <PickRow
          label={t('mob.ledger.toAccount')}
          {...choice(
            to,
            offered.filter((one) => one !== from),
          )}
          onPick={(id) => change({ toAccountId: id, amountTo: retyped(form.amountTo, to, id) })}
          error={errorText(errors.toAccountId)}
          {...picker('to')}
        />
      )}
      {isTransfer && from && to && from.currency !== to.currency && (
        <>
          <AmountField
            echo
            label={t('mob.ledger.amountTo', { currency: to.currency })}
            currency={to.currency}
            value={form.amountTo}
            onChange={(amountTo) => change({ amountTo })}
            error={errorText(errors.amountTo)}
          />
          <Muted>{t('mob.ledger.noConversion')}</Muted>
        </>
      )}
    </>
  );
}

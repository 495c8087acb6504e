/** Records that a debt was repaid, in whole or in part. */
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { DateField } from '#/spaces/kit/DateField';
import { FormSheet } from '#/spaces/ledger/form/FormSheet';
import { errorText } from '#/spaces/ledger/form/formResult';
import { useDraft } from '#/spaces/ledger/form/formState';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { AmountField } from '#/spaces/ledger/money/AmountField';
import { activeAccounts } from '#/spaces/ledger/records';
import { AppText } from '#/ui/controls/AppText';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { useOpenPicker } from '#/ui/state/useOpenPicker';
import { buildSettleOps, type DebtToSettle, debtText, settleFormOf } from './settleForm';

/**
 * `debt` stays as it was at opening, while `ledger` follows the current state. Saving passes both
 * to `buildSettleOps`, which can then tell whether somebody else recorded a repayment in between.
 * That refusal comes back as `errors.form` and is shown for the whole sheet rather than at a
 * field.
 */
export function SettleSheet({ debt, onClose }: { debt: DebtToSettle; onClose(): void }) {
  const t = useT();
  const ledger = useLedger();
  const { currency } = debt;
  // The draft starts with the full amount, today's date and the first active account in the debt's
  // currency, so a complete repayment needs no typing. The amount is kept as text and is only read
  // as a number when the operations are built.
  const { form, change, errors, isDirty, save } = useDraft(
    () => settleFormOf(debt, ledger),
    onClose,
  );
  // The account and the date share this picker state, so each needs a key of its own.
  const picker = useOpenPicker();
  // Only accounts in the debt's currency are offered, since nothing here converts money.
  // `settleFormOf` takes its preset from the same list. When the list is empty, an error above the
  // fields names the currency that lacks an account.
  const accounts = activeAccounts(ledger.state, currency);
  return (
    <FormSheet
      title={t('mob.ledger.settleTitle')}
      dirty={isDirty}
      error={errorText(errors.form)}
      saveLabel={t('mob.ledger.settleDo')}
      onSave={() => save(buildSettleOps(form, debt, ledger))}
      onClose={onClose}
    >
      <AppText aria-live="polite" size="input" weight="600">
        {debtText(debt, ledger)}
      </AppText>
      {accounts.length === 0 && (
        <ErrorText>{t('mob.ledger.settleNoAccount', { currency })}</ErrorText>
      )}
      <AmountField
        echo
        label={t('mob.ledger.amount')}
        currency={currency}
        value={form.amount}
        onChange={(amount) => change({ amount })}
        error={errorText(errors.amount)}
      />
      <Field
        label={t('mob.ledger.description')}
        maxLength={LIMITS.description}
        value={form.description}
        onChangeText={(description) => change({ description })}
        error={errorText(errors.description)}
      />
      <PickRow
        label={t('mob.ledger.account')}
        value={form.accountId}
        valueLabel={ledger.state.accounts.get(form.accountId)?.name ?? t('mob.ledger.pick')}
        options={accounts.map(({ id, name }) => ({ value: id, label: name, sub: currency }))}
        onPick={(accountId) => change({ accountId })}
        error={errorText(errors.accountId)}
        {...picker('account')}
      />
      <DateField
        label={t('mob.ledger.date')}
        value={form.date}
        onChange={(date) => change({ date })}
        error={errorText(errors.date)}
        {...picker('date')}
      />
      <Muted>{t('mob.ledger.recordOnly')}</Muted>
    </FormSheet>
  );
}

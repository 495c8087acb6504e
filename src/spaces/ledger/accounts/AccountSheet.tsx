/** Creates or edits an account, archives it, or deletes it while it has no transactions. */
import { useMemo } from 'react';
import { View } from 'react-native';
import { useT } from '#/i18n/t';
import { deleteEntity, updateAccount } from '#/spaces/core/ops/builders';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { LedgerAccount } from '#/spaces/core/types';
import { ACCOUNT_KINDS } from '#/spaces/core/values/kinds';
import { FormSheet } from '#/spaces/ledger/form/FormSheet';
import { errorText } from '#/spaces/ledger/form/formResult';
import { type Draft, useDraft } from '#/spaces/ledger/form/formState';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { AmountField } from '#/spaces/ledger/money/AmountField';
import { COMMON_CURRENCIES } from '#/spaces/ledger/money/moneyText';
import { accountHasTxns, KIND_ICONS, kindText } from '#/spaces/ledger/records';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Button } from '#/ui/controls/Button';
import { Detail, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { confirmAsk } from '#/ui/overlays/dialogs';
import {
  type AccountForm,
  accountFormOf,
  buildAccountOps,
  currencyOf,
  withCurrency,
} from './accountForm';

/**
 * Holds the typed values in one draft, which the fields change and `buildAccountOps` turns into
 * operations when the user saves. Archiving and deleting hand ready operations to the same `save`,
 * so edits still in the fields are not part of them. The currency can be chosen only for a new
 * account, and an existing one shows it as plain text.
 */
const MAX_CODE_LENGTH = 5;
/** Stands for a currency that isn't listed. */
const OTHER = '';

/**
 * Without `account` the sheet creates one. With it, the same form starts from the stored values,
 * and saving sends only the fields that changed.
 */
export function AccountSheet({ account, onClose }: { account?: LedgerAccount; onClose(): void }) {
  const t = useT();
  const { state, lang } = useLedger();
  // The initial form is given as a function. For a new account it takes the default currency of
  // the book, which `accountFormOf` marks as `isOther` when it isn't among the common ones.
  const draft = useDraft(() => accountFormOf(state, lang, account), onClose);
  const { form, change, errors } = draft;
  return (
    <FormSheet
      title={t(account ? 'mob.ledger.editAccount' : 'mob.ledger.addAccount')}
      dirty={draft.isDirty}
      onSave={() => draft.save(buildAccountOps(form, account))}
      onClose={onClose}
    >
      <Field
        label={t('mob.ledger.accountName')}
        autoFocus={!account}
        maxLength={LIMITS.name}
        value={form.name}
        onChangeText={(name) => change({ name })}
        error={errorText(errors.name)}
      />
      <ChipChoice
        label={t('mob.ledger.accountKind')}
        options={ACCOUNT_KINDS.map((kind) => ({
          value: kind,
          label: kindText({ kind }),
          icon: KIND_ICONS[kind],
        }))}
        value={form.kind}
        onChange={(kind) => change({ kind })}
      />
      {account ? (
        <View>
          <Detail label={t('mob.ledger.currency')} value={account.currency} />
          <Muted>{t('mob.ledger.currencyFixed')}</Muted>
        </View>
      ) : (
        <CurrencyChoice {...draft} />
      )}
      <AmountField
        echo
        label={t('mob.ledger.opening')}
        a11yHint={t('mob.ledger.openingHint')}
        currency={currencyOf(form)}
        value={form.opening}
        onChange={(opening) => change({ opening })}
        error={errorText(errors.openingBalance)}
      />
      {account && <Removal account={account} save={draft.save} />}
    </FormSheet>
  );
}

/**
 * Spreading the draft into this component gives it the same form and `change` as the sheet, so a
 * choice here also reaches the amount field, which takes its currency from the form.
 */
function CurrencyChoice({ form, change, errors }: Draft<AccountForm>) {
  const t = useT();
  const { lang } = useLedger();
  // Each choice goes through `withCurrency`, because the opening balance may already be typed.
  // Changing the currency fields alone would leave a text that was written for the old currency.
  const choose = (choice: Parameters<typeof withCurrency>[1]) =>
    change(withCurrency(form, choice, lang));
  // Keeps the letters A to Z and makes them capitals: `th b1` becomes `THB`. The length limit of
  // the field is wider than a code of three letters, so a few stray characters don't cut the code
  // short.
  const lettersOf = (text: string) => text.replace(/[^a-z]/gi, '').toUpperCase();
  return (
    <>
      <ChipChoice
        label={t('mob.ledger.currency')}
        options={[
          ...COMMON_CURRENCIES.map((code) => ({ value: code, label: code })),
          { value: OTHER, label: t('mob.ledger.otherCurrency') },
        ]}
        value={form.isOther ? OTHER : form.listedCurrency}
        onChange={(code) =>
          choose(code === OTHER ? { isOther: true } : { listedCurrency: code, isOther: false })
        }
      />
      {form.isOther && (
        <Field
          label={t('mob.ledger.currencyCode')}
          placeholder="THB"
          autoCapitalize="characters"
          autoCorrect={false}
          maxLength={MAX_CODE_LENGTH}
          value={form.typedCode}
          onChangeText={(text) => choose({ typedCode: lettersOf(text) })}
          error={errorText(errors.currency)}
        />
      )}
    </>
  );
}

/**
 * Both actions pass `ok: true` and skip the checks of the form, so an account can be archived even
 * while its name field is empty.
 */
function Removal({ account, save }: { account: LedgerAccount; save: Draft<AccountForm>['save'] }) {
  const t = useT();
  const { state } = useLedger();
  const { id, name, archived } = account;
  // Transactions refer to their account, so an account in use offers no delete button and shows a
  // hint instead. The answer is worked out again for a new state, so the button also goes away
  // when a transaction arrives while the sheet is open.
  const isUsed = useMemo(() => accountHasTxns(state, id), [state, id]);
  async function remove() {
    const isSure = await confirmAsk(
      t('mob.ledger.deleteAccountTitle'),
      t('mob.ledger.deleteAccountBody', { name }),
      t('mob.ledger.delete'),
      { destructive: true },
    );
    // A refused question sends nothing and leaves the draft as it was.
    if (isSure) save({ ok: true, ops: [deleteEntity('account', id)] });
  }
  // Archiving asks no question because the same button undoes it: `!archived` turns the flag
  // either way.
  return (
    <>
      <Button
        variant="secondary"
        icon={archived ? 'unarchive' : 'archive'}
        label={t(archived ? 'mob.ledger.unarchive' : 'mob.ledger.archive')}
        onPress={() => save({ ok: true, ops: [updateAccount(id, { archived: !archived })] })}
      />
      <Muted>{t(archived ? 'mob.ledger.archivedHint' : 'mob.ledger.archiveHint')}</Muted>
      {isUsed ? (
        <Muted>{t('mob.ledger.cannotDelete')}</Muted>
      ) : (
        <Button
          variant="danger-ghost"
          icon="trash"
          label={t('mob.ledger.delete')}
          onPress={remove}
        />
      )}
    </>
  );
}

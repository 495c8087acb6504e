/** Records an income, an expense or a transfer, or corrects an income or an expense. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Transaction } from '#/spaces/core/types';
import { DateField } from '#/spaces/kit/DateField';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { AmountField } from '#/spaces/ledger/money/AmountField';
import { activeAccounts } from '#/spaces/ledger/records';
import { Segmented } from '#/ui/choices/Segmented';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { useOpenPicker } from '#/ui/state/useOpenPicker';
import { AccountFields } from './AccountFields';
import { buildTxnOps, hasCounterparty } from './buildTxnOps';
import { CategoryField } from './CategoryField';
import { FormSheet } from './FormSheet';
import { errorText } from './formResult';
import { type Draft, useDraft } from './formState';
import { SplitFields } from './SplitFields';
import { emptyForm, formOf, type TxnForm } from './txnForm';

export function TxnFormSheet(props: { editing?: Transaction; onClose(): void }) {
  const t = useT();
  const { state, meId, lang, today } = useLedger();
  // Keeps the transaction as it was on opening, even if the prop changes later. buildTxnOps
  // compares the form with this copy; against a newer one, fields that somebody else has changed
  // would look like edits made here and be set back.
  const [editing] = useState(props.editing);
  // For an edit the transaction's currency is passed along, because buildTxnOps refuses an account
  // in another currency.
  const accounts = activeAccounts(state, editing?.currency);
  // The starting form is built only once, so later changes of the ledger don't overwrite what is
  // typed. A new transaction starts with the first account, or with an empty id if there is none.
  const draft = useDraft(
    () => (editing ? formOf(editing, meId, lang) : emptyForm(today, accounts[0]?.id, meId)),
    props.onClose,
  );
  const { form, change, errors } = draft;
  // Not part of the transaction, so it lives outside the draft, but a name typed and not yet added
  // still makes the sheet dirty.
  const [newCategory, setNewCategory] = useState('');
  const picker = useOpenPicker();
  // Looked up among all accounts of the state, not just in `accounts`, so that the currency is
  // known whenever the id is.
  const account = state.accounts.get(form.accountId);
  const isTransfer = form.direction === 'transfer';
  // One name serves as form field, length limit, error key and end of the label's text key, so a
  // further text field needs all four.
  const textField = (name: 'description' | 'counterparty' | 'note') => ({
    label: t(`mob.ledger.${name}`),
    value: form[name],
    onChangeText: (text: string) => change({ [name]: text }),
    maxLength: LIMITS[name],
    error: errorText(errors[name]),
  });
  // Errors of single fields stand beside them, while the sheet shows `errors.form` or else a
  // general message. A repayment, which has `payTo`, gets no split fields, as buildTxnOps leaves
  // its parties alone.
  return (
    <FormSheet
      title={t(editing ? 'mob.ledger.editTxn' : 'mob.ledger.addTxn')}
      dirty={draft.isDirty || newCategory.trim() !== ''}
      error={Object.keys(errors).length > 0 ? errorText(errors.form ?? 'invalid') : undefined}
      onSave={() => draft.save(buildTxnOps(form, state, meId, editing))}
      onClose={props.onClose}
    >
      {!editing && accounts.length === 0 && <ErrorText>{t('mob.ledger.needAccount')}</ErrorText>}
      <DirectionChoice draft={draft} mayTransfer={!editing} />
      <AmountField
        echo
        label={t('mob.ledger.amount')}
        autoFocus={!editing}
        currency={account?.currency}
        value={form.amount}
        onChange={(amount) => change({ amount })}
        error={errorText(errors.amount)}
      />
      <DateField
        label={t('mob.ledger.date')}
        value={form.date}
        onChange={(date) => change({ date })}
        error={errorText(errors.date)}
        {...picker('date')}
      />
      <Field {...textField('description')} placeholder={t('mob.ledger.descriptionHint')} />
      <AccountFields draft={draft} picker={picker} accounts={accounts} />
      {!isTransfer && (
        <CategoryField
          draft={draft}
          picker={picker}
          newName={newCategory}
          onNewName={setNewCategory}
        />
      )}
      {!isTransfer && hasCounterparty(account) && (
        <Field {...textField('counterparty')} placeholder={t('mob.ledger.counterpartyHint')} />
      )}
      <Field {...textField('note')} multiline />
      {form.direction === 'out' && !editing?.payTo && (
        <SplitFields draft={draft} picker={picker} currency={account?.currency} />
      )}
    </FormSheet>
  );
}

/**
 * An edit can't become a transfer, because a transfer is built as new operations for two accounts.
 */
function DirectionChoice({ draft, mayTransfer }: { draft: Draft<TxnForm>; mayTransfer: boolean }) {
  const t = useT();
  const { direction, split } = draft.form;
  const options: { value: TxnForm['direction']; label: string }[] = [
    { value: 'in', label: t('mob.ledger.income') },
    { value: 'out', label: t('mob.ledger.expense') },
  ];
  if (mayTransfer) options.push({ value: 'transfer', label: t('mob.ledger.transfer') });
  // The category is cleared because the other direction offers other kinds. A split is switched
  // off unless the new direction is `out`; its people and typed shares stay, but going back to an
  // expense doesn't switch it on again.
  return (
    <Segmented
      label={t('mob.ledger.f.direction')}
      options={options}
      value={direction}
      onChange={(next) =>
        draft.change({
          direction: next,
          categoryId: '',
          split: { ...split, on: split.on && next === 'out' },
        })
      }
    />
  );
}

/** Shares an expense among members, with a preview of who will owe what. */
import { View } from 'react-native';
import { useT } from '#/i18n/t';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { AmountField } from '#/spaces/ledger/money/AmountField';
import { inlineMoneyText, readAmount } from '#/spaces/ledger/money/moneyText';
import { Checkbox } from '#/ui/choices/Checkbox';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Segmented } from '#/ui/choices/Segmented';
import { ErrorText, Label, Muted } from '#/ui/controls/texts';
import { PickRow } from '#/ui/fields/PickRow';
import type { Picker } from '#/ui/state/useOpenPicker';
import { errorText } from './formResult';
import type { Draft } from './formState';
import {
  type SplitForm,
  sharersOf,
  shareText,
  splitShares,
  sumOfShares,
  type TxnForm,
  withPayer,
} from './txnForm';

/**
 * `currency` is that of the chosen account. It is undefined until there is one, and the preview is
 * then left out.
 */
interface SplitFieldsProps {
  draft: Draft<TxnForm>;
  picker: Picker;
  currency: string | undefined;
}

export function SplitFields({ draft, picker, currency }: SplitFieldsProps) {
  const t = useT();
  const { others, nameOf } = useLedger();
  const { split } = draft.form;
  // `draft.change` merges only the top level of the form, so the whole split has to be passed.
  // With `{ split: { on } }` alone, the payer, the people and the typed shares would be lost.
  const change = (values: Partial<SplitForm>) => draft.change({ split: { ...split, ...values } });
  // With nobody else in the space the checkbox is disabled, but a split that is already on still
  // shows its fields.
  const isAlone = others.length === 0;
  return (
    <>
      <Checkbox
        label={t('mob.ledger.split')}
        help={t(isAlone ? 'mob.ledger.splitNobody' : 'mob.ledger.splitHint')}
        disabled={isAlone}
        checked={split.on}
        onChange={(on) => change({ on })}
      />
      {split.on && (
        <>
          <People split={split} change={change} picker={picker} />
          <Segmented<SplitForm['mode']>
            label={t('mob.ledger.split')}
            options={[
              { value: 'equal', label: t('mob.ledger.splitEqual') },
              { value: 'custom', label: t('mob.ledger.splitCustom') },
            ]}
            value={split.mode}
            onChange={(mode) => change({ mode })}
          />
          {split.mode === 'custom' &&
            sharersOf(split).map((id) => (
              <AmountField
                key={id}
                label={nameOf(id)}
                currency={currency}
                value={shareText(split, id)}
                onChange={(text) => change({ custom: { ...split.custom, [id]: text } })}
              />
            ))}
          {!!currency && <Preview form={draft.form} currency={currency} />}
          <ErrorText>{errorText(draft.errors.splitWith)}</ErrorText>
        </>
      )}
    </>
  );
}

interface PeopleProps {
  split: SplitForm;
  change(values: Partial<SplitForm>): void;
  picker: Picker;
}

function People({ split, change, picker }: PeopleProps) {
  const t = useT();
  const { payer, people } = split;
  const { meId, others, nameOf } = useLedger();
  // Only current members can be picked as payer, with the user first. The chips below use the
  // wider set, which drops duplicates and keeps this order.
  const members = [meId, ...others.map(({ id }) => id)];
  // Somebody who has left the space may still have a share of an older expense.
  const everyone = new Set([...members, payer, ...people, ...Object.keys(split.custom)]);
  // Somebody switched on goes to the end of `people`, and that order can decide who gets an odd
  // unit of an equal split. The typed share stays in `custom` when a person is switched off, so it
  // is back when they return, and their chip doesn't vanish.
  const toggle = (id: string) => {
    // The payer takes part whether listed or not, so there is nothing to switch off. Another payer
    // has to be picked first.
    if (id === payer) return;
    change({ people: people.includes(id) ? people.filter((one) => one !== id) : [...people, id] });
  };
  return (
    <>
      <PickRow
        label={t('mob.ledger.paidBy')}
        value={payer}
        valueLabel={nameOf(payer)}
        options={members.map((id) => ({ value: id, label: nameOf(id) }))}
        onPick={(next) => change(withPayer(split, next))}
        {...picker('payer')}
      />
      <View>
        <Label>{t('mob.ledger.splitWith')}</Label>
        <ChipRow role="group" label={t('mob.ledger.splitWith')}>
          {[...everyone].map((id) => (
            <Chip
              key={id}
              role="checkbox"
              label={nameOf(id)}
              on={id === payer || people.includes(id)}
              hint={id === payer ? t('mob.ledger.payerHint') : undefined}
              onPress={() => toggle(id)}
            />
          ))}
        </ChipRow>
      </View>
    </>
  );
}

/**
 * Uses the same `splitShares` as saving does, so the amounts shown are the ones that would be
 * stored.
 */
function Preview({ form, currency }: { form: TxnForm; currency: string }) {
  const t = useT();
  const { lang, nameOf } = useLedger();
  // An amount that can't be read counts as 0. Custom shares then give an error, because either
  // none is above 0 or their sum exceeds the amount.
  const amount = readAmount(form.amount, currency) ?? 0;
  const result = splitShares(amount, currency, form.split);
  // While somebody is still typing, a split that doesn't work only hides the preview. Its error
  // appears under the fields after an attempt to save.
  if ('error' in result) return null;
  const payer = nameOf(form.split.payer);
  // Takes minor units. The payer's own part is what the others leave: of 100 with shares of 33 and
  // 33 it is 34. It can't be negative, since `splitShares` refuses shares above the amount.
  const money = (minor: number) => inlineMoneyText(minor, currency, lang);
  return (
    <View aria-live="polite">
      {result.shares.map(({ userId, share }) => (
        <Muted key={userId}>
          {t('mob.ledger.owes', { name: nameOf(userId), amount: money(share), payer })}
        </Muted>
      ))}
      <Muted>
        {t('mob.ledger.ownPart', {
          name: payer,
          amount: money(amount - sumOfShares(result.shares)),
        })}
      </Muted>
    </View>
  );
}

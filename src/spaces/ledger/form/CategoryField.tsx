/** A transaction's category. One that is added here stays even if the form is then cancelled. */
import { useT } from '#/i18n/t';
import { createCategory } from '#/spaces/core/ops/builders';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { CategoryKind } from '#/spaces/core/values/kinds';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { categoryName, listCategories } from '#/spaces/ledger/records';
import { IconButton } from '#/ui/controls/IconButton';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import type { Picker } from '#/ui/state/useOpenPicker';
import { useSinglePress } from '#/ui/state/useSinglePress';
import { buildIfValid } from './formResult';
import type { Draft } from './formState';
import type { TxnForm } from './txnForm';

/**
 * A category of kind `other` is offered for both directions; `capital` shows only for an income
 * and `asset` only for an expense.
 */
const INCOME_KINDS: CategoryKind[] = ['income', 'capital', 'other'];
const EXPENSE_KINDS: CategoryKind[] = ['expense', 'asset', 'other'];

/**
 * The typed name belongs to the parent, which counts it as unsaved work and keeps it while this
 * field is gone during a transfer.
 */
interface CategoryFieldProps {
  draft: Draft<TxnForm>;
  picker: Picker;
  newName: string;
  onNewName(name: string): void;
}

export function CategoryField({ draft, picker, newName, onNewName }: CategoryFieldProps) {
  const t = useT();
  const { state, submit } = useLedger();
  const { direction, categoryId } = draft.form;
  const list = picker('category');
  // TxnFormSheet leaves this field out for a transfer, so a direction other than `in` means an
  // expense here.
  const isIncome = direction === 'in';
  const none = t('mob.ledger.noCategory');
  const options = listCategories(state)
    .filter(({ kind }) => (isIncome ? INCOME_KINDS : EXPENSE_KINDS).includes(kind))
    .map(({ id, name, kind }) => ({ value: id, label: name, sub: t(`mob.ledger.ckind.${kind}`) }));

  // Two quick taps would otherwise add the category twice.
  const add = useSinglePress(() => {
    // Both kinds appear in their own list above, so the new category is among the options for the
    // current direction.
    const kind = isIncome ? 'income' : 'expense';
    // There are no earlier errors to pass on, so the builder always runs. If it refuses the name,
    // the text stays and the list keeps its state.
    const result = buildIfValid({}, () => [createCategory({ name: newName, kind })]);
    if (!result.ok) return;
    submit(result.ops);
    // The id of the creating operation is also the category's id. Submitting comes first because
    // buildTxnOps saves `categoryId` as null unless the ledger state knows it.
    draft.change({ categoryId: result.ops[0]!.id });
    onNewName('');
    list.onToggle();
  });

  return (
    <PickRow
      label={t('mob.ledger.category')}
      value={categoryId}
      valueLabel={categoryName(state, categoryId) ?? none}
      options={[{ value: '', label: none }, ...options]}
      onPick={(id) => draft.change({ categoryId: id })}
      {...list}
      extra={
        <Field
          hideLabel
          label={t('mob.ledger.newCategory')}
          placeholder={t('mob.ledger.newCategory')}
          value={newName}
          onChangeText={onNewName}
          maxLength={LIMITS.name}
          onSubmitEditing={add}
          end={
            <IconButton
              icon="plus"
              label={t('mob.ledger.addCategory')}
              disabled={!newName.trim()}
              onPress={add}
            />
          }
        />
      }
    />
  );
}

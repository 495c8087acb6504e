/** Creates, edits or deletes a category. The transactions of a deleted category stay. */

import { useT } from '#/i18n/t';
import { filterTransactions } from '#/spaces/core/ledger/transactionQueries';
import { createCategory, deleteEntity, updateCategory } from '#/spaces/core/ops/builders';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { LedgerCategory } from '#/spaces/core/types';
import { CATEGORY_KINDS } from '#/spaces/core/values/kinds';
import { FormSheet } from '#/spaces/ledger/form/FormSheet';
import { buildIfValid, errorText } from '#/spaces/ledger/form/formResult';
import { useDraft } from '#/spaces/ledger/form/formState';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { changedFields } from '#/spaces/ledger/records';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { Button } from '#/ui/controls/Button';
import { Field } from '#/ui/fields/Field';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useSinglePress } from '#/ui/state/useSinglePress';

/**
 * Edits the name and kind in a draft, has `buildCategoryOps` turn them into operations, and passes
 * the result to the draft's `save`. Deleting goes to the same `save` after a question, without
 * looking at the form. The optional `category` decides between creating and editing, and only an
 * existing one can be deleted.
 */
type CategoryForm = Pick<LedgerCategory, 'name' | 'kind'>;

/**
 * The name is trimmed before it is checked, so `" Food "` is stored as `Food` and a name of spaces
 * alone counts as missing.
 */
function buildCategoryOps({ name, kind }: CategoryForm, category?: LedgerCategory) {
  const fields = { name: name.trim(), kind };
  return buildIfValid(fields.name ? {} : { name: 'required' }, () => {
    if (!category) return [createCategory(fields)];
    // Only fields that differ are sent, so an edit of the name doesn't write the kind as well. An
    // unchanged form is valid and gives an empty list of operations.
    const changed = changedFields(category, fields);
    return changed ? [updateCategory(category.id, changed)] : [];
  });
}

export function CategorySheet({
  category,
  onClose,
}: {
  category?: LedgerCategory;
  onClose(): void;
}) {
  const t = useT();
  const { state } = useLedger();
  const { form, change, errors, isDirty, save } = useDraft<CategoryForm>(
    () => ({ name: category?.name ?? '', kind: category?.kind ?? 'expense' }),
    onClose,
  );
  // The save button and the submit key of the keyboard share this one function, so a press of both
  // is held back by the same guard and doesn't create the category twice.
  const submit = useSinglePress(() => save(buildCategoryOps(form, category)));

  // Takes the category as an argument, because the prop is optional and the check around the
  // button doesn't narrow it in here.
  async function remove({ id, name }: LedgerCategory) {
    // The count only chooses the wording of the question and fills in `n`. Unlike an account, a
    // category in use can still be deleted.
    const n = filterTransactions(state, undefined, { categoryId: id, voided: true }).length;
    const isSure = await confirmAsk(
      t('mob.ledger.deleteCategoryTitle'),
      t(n > 0 ? 'mob.ledger.deleteCategoryUsedBody' : 'mob.ledger.deleteCategoryBody', { name, n }),
      t('mob.ledger.delete'),
      { destructive: true },
    );
    if (isSure) save({ ok: true, ops: [deleteEntity('category', id)] });
  }

  return (
    <FormSheet
      title={t(category ? 'mob.ledger.editCategory' : 'mob.ledger.addCategory')}
      dirty={isDirty}
      onSave={submit}
      onClose={onClose}
    >
      <Field
        label={t('mob.ledger.categoryName')}
        autoFocus={!category}
        maxLength={LIMITS.name}
        value={form.name}
        onChangeText={(name) => change({ name })}
        onSubmitEditing={submit}
        error={errorText(errors.name)}
      />
      <ChipChoice
        label={t('mob.ledger.categoryKind')}
        options={CATEGORY_KINDS.map((value) => ({ value, label: t(`mob.ledger.ckind.${value}`) }))}
        value={form.kind}
        onChange={(kind) => change({ kind })}
      />
      {category && (
        <Button
          variant="danger-ghost"
          icon="trash"
          label={t('mob.ledger.delete')}
          onPress={() => remove(category)}
        />
      )}
    </FormSheet>
  );
}

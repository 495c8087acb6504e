/** Asks for the reason why a transaction is voided. */
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Transaction } from '#/spaces/core/types';
import { FormSheet } from '#/spaces/ledger/form/FormSheet';
import { errorText } from '#/spaces/ledger/form/formResult';
import { useDraft } from '#/spaces/ledger/form/formState';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { buildVoidOps } from './buildVoidOps';

/**
 * The sheet collects just the reason and leaves the check, and the choice of what to void, to
 * `buildVoidOps`. An error about the transaction's id has no field here, so it is shown under the
 * reason when the reason itself has no error.
 */
export function VoidSheet({ txn, onClose }: { txn: Transaction; onClose(): void }) {
  const t = useT();
  const { state } = useLedger();
  // The draft's own `isDirty` is left out: the sheet counts as changed only once the reason holds
  // more than spaces.
  const { form, change, errors, save } = useDraft(() => ({ reason: '' }), onClose);
  return (
    <FormSheet
      danger
      title={t('mob.ledger.voidTitle')}
      dirty={form.reason.trim() !== ''}
      saveLabel={t('mob.ledger.voidDo')}
      onSave={() => save(buildVoidOps(state, txn, form.reason))}
      onClose={onClose}
    >
      <Muted>{t('mob.ledger.voidBody')}</Muted>
      <Field
        autoFocus
        label={t('mob.ledger.voidReason')}
        maxLength={LIMITS.reason}
        value={form.reason}
        onChangeText={(reason) => change({ reason })}
        error={errorText(errors.reason ?? errors.id)}
      />
    </FormSheet>
  );
}

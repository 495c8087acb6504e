/** The state that the cash book's forms have in common. */
import { useState } from 'react';
import type { FieldErrors } from '#/spaces/core/ops/opFormat';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import type { FormResult } from './formResult';

/** A form's values and the errors of its last save, which any change clears. */
export function useDraft<Form extends object>(start: () => Form, onSaved: () => void) {
  const { submit } = useLedger();
  const [opened] = useState(start);
  const [form, setForm] = useState(opened);
  const [errors, setErrors] = useState<FieldErrors>({});
  const change = (values: Partial<Form>) => {
    setForm((old) => ({ ...old, ...values }));
    setErrors({});
  };
  const save = (result: FormResult) => {
    if (!result.ok) return setErrors(result.errors);
    submit(result.ops);
    onSaved();
  };
  const isDirty = JSON.stringify(form) !== JSON.stringify(opened);
  return { form, change, errors, isDirty, save };
}

export type Draft<Form extends object> = ReturnType<typeof useDraft<Form>>;

/** A transaction's history, with the value before and after each change. */
import type { JsonObject, Transaction, TransactionChange } from '#/spaces/core/types';

export interface FieldChange {
  field: string;
  before: unknown;
  after: unknown;
}

export interface AuditEntry extends Omit<TransactionChange, 'before'> {
  changes: FieldChange[];
}

/** The history holds only earlier values, so this undoes the edits from the newest to the oldest. */
export function auditTrail(txn: Transaction): AuditEntry[] {
  let values: JsonObject = { ...txn };
  const newestFirst = txn.history.toReversed().map(({ before = {}, ...entry }) => {
    const changes = Object.keys(before).map((field) => ({
      field,
      before: before[field],
      after: values[field],
    }));
    values = { ...values, ...before };
    return { ...entry, changes };
  });
  return newestFirst.reverse();
}

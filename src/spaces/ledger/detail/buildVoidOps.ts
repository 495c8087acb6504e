/** Voids a transaction with a reason. A transfer is voided as a whole. */
import { voidTransaction } from '#/spaces/core/ops/builders';
import type { LedgerState, Transaction } from '#/spaces/core/types';
import { cleanText } from '#/spaces/core/values/texts';
import { buildIfValid, type FormResult } from '#/spaces/ledger/form/formResult';
import { transferSides } from '#/spaces/ledger/transactions/txnGroups';

export function buildVoidOps(state: LedgerState, txn: Transaction, reason: string): FormResult {
  // Either side of a transfer may be passed in. Both are found here and voided with the same
  // reason, because voiding one alone would leave half a transfer behind.
  const sides = transferSides(state, txn);
  // The reason is required, and one that is empty after cleaning is refused.
  return buildIfValid(cleanText(reason) ? {} : { reason: 'required' }, () =>
    (sides ? [sides.from, sides.to] : [txn]).map(({ id }) => voidTransaction(id, reason)),
  );
}

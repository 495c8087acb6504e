/** What saving a form gives: the operations to send, or an error code for each wrong field. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import { type FieldErrors, SpaceOpError } from '#/spaces/core/ops/opFormat';
import { OUTDATED } from '#/spaces/core/sync/types';

export type FormResult = { ok: true; ops: BuiltOp[] } | { ok: false; errors: FieldErrors };

/** Runs `build` unless there are errors already. A builder's refusal becomes field errors too. */
export function buildIfValid(errors: FieldErrors, build: () => BuiltOp[]): FormResult {
  if (Object.keys(errors).length > 0) return { ok: false, errors };
  try {
    return { ok: true, ops: build() };
  } catch (error) {
    if (error instanceof SpaceOpError) return { ok: false, errors: error.errors };
    throw error;
  }
}

const ERROR_KEYS: Record<string, TextKey> = {
  required: 'mob.ledger.err.required',
  bad_amount: 'mob.ledger.err.amount',
  too_long: 'mob.ledger.err.tooLong',
  bad_date: 'mob.ledger.err.date',
  same_account: 'mob.ledger.err.sameAccount',
  other_currency: 'mob.ledger.err.otherCurrency',
  bad_split: 'mob.ledger.err.split',
  split_over: 'mob.ledger.err.splitOver',
  bad_currency: 'mob.ledger.err.currency',
  voided: 'mob.ledger.err.voided',
  [OUTDATED]: 'shared.space.err.outdated',
};

export const errorText = (code: string | undefined) =>
  code ? t(ERROR_KEYS[code] ?? 'mob.ledger.err.invalid') : undefined;

/** Tells whether the user loses something when an operation of theirs has no effect. */
import { isRecord } from '#/base/json';
import { validateAnswers } from '#/spaces/core/forms/answers';
import { myResponse } from '#/spaces/core/forms/formQueries';
import { isVoided } from '#/spaces/core/ledger/transactionQueries';
import type { JsonObject, SpaceState } from '#/spaces/core/types';
import type { EntityKind } from '#/spaces/core/values/kinds';

/**
 * What a user writes or counts. The other fields tick, move or connect a record, and nobody misses
 * that once the record is gone.
 */
const ENTERED_FIELDS: Record<EntityKind, readonly string[]> = {
  note: ['title', 'body', 'labels'],
  item: ['text', 'labels'],
  task: ['title', 'labels'],
  account: ['name', 'openingBalance'],
  category: ['name'],
  txn: ['amount', 'description', 'note', 'counterparty', 'splitWith', 'attachmentMediaId'],
  draw: ['title'],
  entrant: ['names'],
  mix: [],
  form: ['title', 'description', 'fields'],
  response: ['answers'],
};

const isBlank = (value: unknown) =>
  value === undefined ||
  value === null ||
  value === '' ||
  (Array.isArray(value) && value.length === 0);

/** A lock is lost while its draw is still open. The replay refuses it when the names have changed. */
const isLockLost = (state: SpaceState, id: string) =>
  state.type === 'draw' && state.draws.has(id) && !state.draws.get(id)!.commit;

/** The replay accepts a new line of a deleted note, but no screen shows it. */
function isOutOfReach(state: SpaceState, id: string): boolean {
  if (state.type !== 'notes') return false;
  const noteId = state.items.get(id)?.noteId;
  return noteId !== undefined && !state.notes.has(noteId);
}

/** The replay refuses an edit of a valid transaction when the account it moves to is gone. */
function isMoveLost(state: SpaceState, id: string): boolean {
  const txn = state.type === 'ledger' ? state.txns.get(id) : undefined;
  return txn !== undefined && !isVoided(txn);
}

/** A second device, or a second tap, may have sent the same answers. */
function isAnswered(state: SpaceState, { formId, answers }: JsonObject, by: string): boolean {
  if (state.type !== 'form' || !isRecord(answers)) return false;
  const form = state.forms.get(String(formId));
  const stored = form && myResponse(state, form.id, by);
  if (!form || !stored) return false;
  return JSON.stringify(validateAnswers(form, answers)) === JSON.stringify(stored.answers);
}

/** `state` is the confirmed one, read at least up to the operation of the user `by`. */
export function isInputLost(
  state: SpaceState,
  op: JsonObject | null,
  by: string,
  isApplied: boolean,
): boolean {
  if (op?.t !== 'put' || !isRecord(op.f)) return false;
  const { id, e, f: fields } = op;
  if (isApplied && !isOutOfReach(state, String(id))) return false;
  if (isMoveLost(state, String(id))) return true;
  if (e === 'draw' && fields.commit) return isLockLost(state, String(id));
  if (e === 'response' && isAnswered(state, fields, by)) return false;
  return (ENTERED_FIELDS[e as EntityKind] ?? []).some((name) => !isBlank(fields[name]));
}

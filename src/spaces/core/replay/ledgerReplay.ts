/**
 * How a cash book changes. A transaction is always in the currency of its account, neither ever
 * changes its currency, and transactions are voided instead of deleted.
 */
import { cut } from '#/model/text/cleanText';
import { type EntityFields, hasRequiredFields } from '#/spaces/core/ops/entityFields';
import { HISTORY_LENGTH, LIMITS } from '#/spaces/core/ops/limits';
import type {
  JsonObject,
  LedgerAccount,
  LedgerCategory,
  LedgerState,
  Transaction,
  TransactionChange,
} from '#/spaces/core/types';
import { recordsWhere } from '#/spaces/core/values/order';
import { type Change, createdBy, type RulesOf, updated, type Working } from './replayRules';

/**
 * Decides whether an operation on an account, a category or a transaction fits the cash book, and
 * stores the resulting record if it does. The txn rule creates or edits depending on whether the
 * id is known, while applyVoid stands apart from the table because it takes a reason instead of
 * fields. Checks come before the first write, so a refusal leaves the state as it was. Records are
 * replaced by new objects, and a transaction carries its own history.
 */
type Ledger = Working<LedgerState>;

const isTaken = ({ accounts, categories, txns }: LedgerState, id: string) =>
  accounts.has(id) || categories.has(id) || txns.has(id);

/**
 * Returns a new list and leaves the given one alone. Beyond HISTORY_LENGTH the oldest changes drop
 * out, in time also the 'create' entry.
 */
const historyWith = (
  history: TransactionChange[],
  { seq, by, at }: Change,
  details: Omit<TransactionChange, 'seq' | 'by' | 'at'>,
) => [...history, { seq, by, at, ...details }].slice(-HISTORY_LENGTH);

function createTransaction(state: Ledger, fields: EntityFields['txn'], change: Change): boolean {
  if (isTaken(state, change.id) || !hasRequiredFields('txn', fields)) return false;
  if (state.accounts.get(fields.accountId!)?.currency !== fields.currency) return false;
  const start = { ...createdBy(change), history: historyWith([], change, { kind: 'create' }) };
  state.txns.set(change.id, updated<Transaction>(start, fields, change));
  return true;
}

function editTransaction(
  state: Ledger,
  old: Transaction,
  fields: EntityFields['txn'],
  change: Change,
) {
  // An edit may name just some fields, so the check uses the account and currency that would hold
  // afterwards. An IDR transaction can move to another IDR account, but not to a USD one.
  const { accountId = old.accountId, currency = old.currency } = fields;
  if (old.voidedAt !== undefined || currency !== old.currency) return false;
  if (state.accounts.get(accountId)?.currency !== currency) return false;
  const before: JsonObject = {};
  for (const [name, value] of Object.entries(fields)) {
    const oldValue = old[name as keyof Transaction];
    // Comparing as JSON makes lists equal by content. An edit that changes the amount from 50 to 1
    // and repeats the description gives a before of { amount: 50 }. A field that was absent is
    // noted as null.
    if (JSON.stringify(value) !== JSON.stringify(oldValue)) before[name] = oldValue ?? null;
  }
  // An edit that changes nothing is accepted, but adds no history and leaves updatedAt alone.
  if (Object.keys(before).length === 0) return true;
  const history = historyWith(old.history, change, { kind: 'edit', before });
  state.txns.set(old.id, updated<Transaction>(old, { ...fields, history }, change));
  return true;
}

export function applyVoid(state: Ledger, givenReason: unknown, change: Change): boolean {
  const old = state.txns.get(change.id);
  // A second void is refused, so the author, time and reason of the first one stay.
  if (!old || old.voidedAt !== undefined) return false;
  const reason = typeof givenReason === 'string' ? cut(givenReason, LIMITS.reason) : '';
  state.txns.set(old.id, {
    ...old,
    voidedBy: change.by,
    voidedAt: change.at,
    ...(reason && { voidReason: reason }),
    updatedAt: change.at,
    history: historyWith(old.history, change, { kind: 'void', ...(reason && { reason }) }),
  });
  return true;
}

export const ledgerRules: RulesOf<LedgerState, 'account' | 'category' | 'txn'> = {
  account: {
    put(state, fields, change) {
      const old = state.accounts.get(change.id);
      if (!old && (isTaken(state, change.id) || !hasRequiredFields('account', fields)))
        return false;
      const before = old ?? { ...createdBy(change), archived: false, openingBalance: 0 };
      // An existing account keeps its currency while the rest of the edit applies. Taking the new
      // one would leave its transactions in a currency other than their account's.
      const currency = old?.currency ?? fields.currency;
      state.accounts.set(
        change.id,
        updated<LedgerAccount>(before, { ...fields, currency }, change),
      );
      return true;
    },
    remove: (state, { id }) =>
      recordsWhere(state.txns, (txn) => txn.accountId === id).length === 0 &&
      state.accounts.delete(id),
  },

  category: {
    put(state, fields, change) {
      const old = state.categories.get(change.id);
      if (!old && (isTaken(state, change.id) || !hasRequiredFields('category', fields)))
        return false;
      state.categories.set(
        change.id,
        updated<LedgerCategory>(old ?? createdBy(change), fields, change),
      );
      return true;
    },
    remove: (state, { id }) => state.categories.delete(id),
  },

  txn: {
    put(state, fields, change) {
      const old = state.txns.get(change.id);
      return old
        ? editTransaction(state, old, fields, change)
        : createTransaction(state, fields, change);
    },
  },
};

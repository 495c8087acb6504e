/*
 * Checks which repayments `buildSettleOps` accepts, above all when the ledger changed while the
 * sheet was open. `record` plays through that situation: it takes the debt's snapshot from one
 * state, then builds the repayment against a later one. The debt itself stays at 50 throughout, so
 * only repayments recorded after the snapshot can lower what may still be paid. The tables cover
 * the plain limits first, then the refusals, then the changes that leave enough room.
 */
import { expect, test } from 'vitest';
import { settleUpFields } from '#/spaces/core/ledger/debts';
import {
  type BuiltOp,
  createAccount,
  createTransaction,
  editTransaction,
  voidTransaction,
} from '#/spaces/core/ops/builders';
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import { stateOf } from '#test/spaceSeed';
import { buildSettleOps, debtToSettle } from './settleForm';

const cash = createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' });
const card = createAccount({ name: 'Card', kind: 'bank', currency: 'USD' });
const debt = { from: 'budi', to: 'ani', currency: 'IDR', amount: 50 };
const entry = { date: '2026-03-05', description: 'Paid back', accountId: cash.id };

/**
 * `fields` is spread last, so a case can override anything that `settleUpFields` set, such as the
 * payer, the receiver or the currency.
 */
const pay = (amount: number, fields: EntityFields['txn'] = {}) => {
  const repayment = { ...entry, amount, currency: 'IDR', debtor: 'budi', creditor: 'ani' };
  return createTransaction({ ...settleUpFields(repayment), ...fields });
};
/**
 * Recorded before the sheet opens, so the snapshot has a `repaidBefore` of 25. This proves that
 * old repayments are not subtracted a second time.
 */
const earlier = pay(25);
/**
 * Kept in a constant because some cases also void it and need its id.
 */
const same = pay(50);

/** Records `amount` after the others have recorded `meanwhile` while the sheet was open. */
function record(amount: string, meId: string, meanwhile: BuiltOp[] = []) {
  const before = [cash, card, earlier];
  // The snapshot must come from `before` alone. If it included `meanwhile`, those repayments would
  // count as old and no case would be outdated.
  const opened = debtToSettle(debt, stateOf('ledger', before));
  const state = stateOf('ledger', [...before, ...meanwhile]);
  const result = buildSettleOps({ ...entry, amount }, opened, { state, meId });
  return result.ok ? result.ops.map(({ op }) => 'f' in op && op.f) : result.errors;
}

// Budi pays, so his record is money out, and Ani's is money in. A part such as 20 is fine, but 51
// exceeds the debt itself and is an error of the amount.
test.each([
  ['budi', '50', [{ direction: 'out', amount: 50, paidBy: 'budi', payTo: 'ani' }]],
  ['ani', '20', [{ direction: 'in', amount: 20, paidBy: 'budi', payTo: 'ani' }]],
  ['ani', '51', { amount: 'bad_amount' }],
])('%s records a repayment of %s on a debt of 50', (meId, amount, expected) => {
  expect(record(amount, meId)).toMatchObject(expected);
});

// Each amount is one more than what is left. After the part of 20, 30 remain, so 31 is refused.
// Raising the earlier one from 25 to 26 leaves 49. With 50 added and 25 voided, the total grew by
// 25, which leaves 25.
test.each<[string, BuiltOp[], string]>([
  ['the same one', [same], '1'],
  ['a part of it', [pay(20)], '31'],
  ['more for an earlier one', [editTransaction(earlier.id, { amount: 26 })], '50'],
  ['the same one, and voided an earlier one', [same, voidTransaction(earlier.id)], '26'],
])('a repayment is refused after somebody recorded %s', (_, meanwhile, amount) => {
  expect(record(amount, 'ani', meanwhile)).toEqual({ form: 'outdated' });
});

// The first three cases pay exactly what is left. The others change nothing for this debt, because
// the currency, the receiver or the payer differs, or because an expense has no receiver.
test.each<[string, BuiltOp[], string]>([
  ['a part that leaves this much', [pay(20)], '30'],
  ['the same one, and voided it', [same, voidTransaction(same.id)], '50'],
  ['the same one, and voided an earlier one', [same, voidTransaction(earlier.id)], '25'],
  ['one in another currency', [pay(50, { currency: 'USD', accountId: card.id })], '50'],
  ['one to somebody else', [pay(50, { payTo: 'citra' })], '50'],
  ['one by somebody else', [pay(50, { paidBy: 'citra' })], '50'],
  [
    'an expense that the creditor shares',
    [pay(50, { payTo: null, splitWith: [{ userId: 'ani', share: 50 }] })],
    '50',
  ],
])('a repayment is accepted after somebody recorded %s', (_, meanwhile, amount) => {
  expect(record(amount, 'ani', meanwhile)).toMatchObject([{ amount: Number(amount) }]);
});

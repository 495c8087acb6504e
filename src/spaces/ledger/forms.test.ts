/*
 * Checks how typed text becomes amounts and how the cash book's forms become operations or error
 * codes, without rendering a component. Most form tests build a ledger state from real operations,
 * derive or fill in a form, and compare what the build function would send. Tests of edits use the
 * transaction as it was opened together with the state at the time of saving, which may already
 * hold somebody else's change. The accounts and the filled form at the top are shared, so tests
 * spread them into new objects instead of changing them.
 */
import { describe, expect, test } from 'vitest';
import { ledgerWebhookAuthor } from '#/spaces/core/ledger/webhookAuthor';
import {
  type BuiltOp,
  createAccount,
  createTransaction,
  editTransaction,
  transferOps,
  voidTransaction,
} from '#/spaces/core/ops/builders';
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import { OUTDATED } from '#/spaces/core/sync/types';
import { MAX_MINOR } from '#/spaces/core/values/money';
import { stateOf } from '#test/spaceSeed';
import { accountFormOf, buildAccountOps, withCurrency } from './accounts/accountForm';
import { buildVoidOps } from './detail/buildVoidOps';
import { buildTxnOps } from './form/buildTxnOps';
import type { FormResult } from './form/formResult';
import { emptyForm, formOf, type SplitForm, type TxnForm, withPayer } from './form/txnForm';
import { amountText, readAmount, retypedAmount, typedAmount } from './money/moneyText';
import { isHalfTransfer, transferSides } from './transactions/txnGroups';

/**
 * Two accounts in IDR and one in USD allow transfers with and without a second amount. Loans is a
 * receivable, the kind of account that keeps a counterparty.
 */
const cash = createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' });
const loans = createAccount({ name: 'Loans', kind: 'receivable', currency: 'IDR' });
const card = createAccount({ name: 'Card', kind: 'bank', currency: 'USD', openingBalance: -1230 });
const bookWith = (...ops: BuiltOp[]) => stateOf('ledger', [cash, loans, card, ...ops]);

/**
 * Valid as it stands: an expense of 100 IDR, which has no decimals, so the text `100` is also 100
 * minor units. A case then breaks or changes just the part it is about.
 */
const filled = { ...emptyForm('2026-03-05', cash.id, 'ani'), amount: '100', description: 'Tea' };
/**
 * Starts from the split of `filled`, with Ani as payer and nobody else, and not from the form
 * under test. Spread over an edited form, it replaces that form's people and typed shares.
 */
const split = (values: Partial<SplitForm>) => ({ split: { ...filled.split, on: true, ...values } });
const custom = (budi: string) => split({ mode: 'custom', people: ['budi'], custom: { budi } });
/**
 * Reduces a result to the fields sent by each operation, or to its errors. An operation without
 * `f`, such as a void, is kept whole. An empty list means that saving succeeds with nothing to
 * send.
 */
const outcome = (result: FormResult) =>
  result.ok ? result.ops.map(({ op }) => ('f' in op ? op.f : op)) : result.errors;

test.each(['IDR', 'USD', 'BHD'])('a stored %s amount is read back unchanged', (currency) => {
  // Covers amounts below one whole unit, a zero inside the decimals (1005 is 10.05 in USD), a
  // negative one and one near the limit. 29 is there because 0.29 * 100 falls just short of 29 in
  // floating point.
  for (const amount of [0, 1, 29, 1005, 1500, 100_000, -1230, MAX_MINOR - 1]) {
    // `readAmount` isn't told the language, so the text of either one must be clear by itself.
    expect(readAmount(amountText(amount, currency, 'en'), currency)).toBe(amount);
    expect(readAmount(amountText(amount, currency, 'id'), currency)).toBe(amount);
  }
});

// The columns are the text, the language, the amount in US cents and the amount in rupiah, where
// null means refused. `12.50` is 1250 cents but no whole number of rupiah, while the three digits
// after the point in `15.000` make it fifteen thousand in both.
test.each([
  ['12.50', 'en', 1250, null],
  ['12,50', 'id', 1250, null],
  ['15.000', 'en', 1_500_000, 15_000],
  ['15.000,00', 'en', 1_500_000, 15_000],
  ['Rp15.000,00 ', 'id', 1_500_000, 15_000],
  ['15000.00', 'id', 1_500_000, 15_000],
  ['15,000.00,', 'en', 1_500_000, 15_000],
  ['50,00', 'en', 5000, 50],
  ['50.00', 'id', 5000, 50],
  ['12.5', 'id', 1250, null],
  ['Rs.50', 'en', 5000, 50],
] as const)('%s, entered in %s before the account is chosen', (text, lang, cents, rupiah) => {
  // The text passes through IDR first and only then through USD. Decimals that IDR can't use must
  // therefore survive the first step, or `12.50` could no longer give 1250 cents.
  const entered = typedAmount(text, 'IDR', lang);
  expect(readAmount(entered, 'IDR')).toBe(rupiah);
  expect(readAmount(typedAmount(entered, 'USD', lang), 'USD')).toBe(cents);
});

// `<` stands for the backspace key. In IDR, deleting from `12,500` leaves `12,50`, which is
// regrouped as `1,250`; in USD the same text stays, since it can mean decimals.
test.each([
  ['1.250.000', 'IDR', '1,250,000'],
  ['50,00', 'IDR', '50,00'],
  ['12500<', 'IDR', '1,250'],
  ['12,500<', 'USD', '12,50'],
])('%s, typed key by key in %s, shows %s', (keys, currency, shown) => {
  // Mimics a field that reports its whole text on each key. The text shown before goes along as
  // the last argument, and the result is what the next key acts on.
  const press = (before: string, key: string) =>
    typedAmount(key === '<' ? before.slice(0, -1) : before + key, currency, 'en', before);
  expect([...keys].reduce(press, '')).toBe(shown);
});

// Here the reported text isn't simply the shown one with a key more or less. `1,25000` still has a
// comma from an older grouping, so its digits are grouped anew as `125,000`. `12.50` has a decimal
// point and stays as typed.
test.each([
  ['1,25000', '12,500', '125,000'],
  ['12,5', '1,250', '125'],
  ['1,2', '125', '12'],
  [',500', '12,500', '500'],
  ['12.50', '3,000', '12.50'],
  ['125.00', '125,000', '125.00'],
])('%s reported while the field shows %s gives %s', (text, before, shown) => {
  expect(typedAmount(text, 'IDR', 'en', before)).toBe(shown);
});

// Surplus digits are never rounded away: `0.005` USD is half a cent and gives null. BHD has three
// decimals, so 1,250,000 of it is 1,250,000,000 minor units.
test.each([
  ['1,250,000', 'BHD', 1_250_000_000],
  ['1250.0000', 'USD', 125_000],
  ['12.5000', 'USD', null],
  ['0.005', 'USD', null],
])('%s %s is never read as an amount of another size', (text, currency, expected) => {
  expect(readAmount(text, currency)).toBe(expected);
});

// The account's currency changes after the amount is typed. `12,500` in IDR must become 12,500
// whole dinars, not 12.500, and `12.345` BHD has no exact value in cents, so it is refused.
test.each([
  ['12,50', 'USD', 'IDR', null],
  ['12,500', 'IDR', 'BHD', 12_500_000],
  ['12.500', 'BHD', 'USD', 1250],
  ['12.345', 'BHD', 'USD', null],
])('%s %s never turns into another amount of %s', (text, from, to, expected) => {
  expect(readAmount(retypedAmount(text, from, to, 'en'), to)).toBe(expected);
});

describe('a new transaction', () => {
  test.each<[Partial<TxnForm>, object]>([
    [
      { amount: ' ', description: ' ' },
      { amount: 'required', description: 'required' },
    ],
    [
      { amount: '0', date: '2026-02-30' },
      { amount: 'bad_amount', date: 'bad_date' },
    ],
    [{ amount: String(MAX_MINOR + 1) }, { amount: 'bad_amount' }],
    [{ description: '\u200f' }, { description: 'empty' }],
    [
      { accountId: 'deleted-account' },
      { accountId: 'required', amount: 'bad_amount', currency: 'bad_currency' },
    ],
    [{ direction: 'transfer' }, { toAccountId: 'required' }],
    [{ direction: 'transfer', toAccountId: cash.id }, { toAccountId: 'same_account' }],
    [{ direction: 'transfer', toAccountId: card.id }, { amountTo: 'required' }],
    [split({ people: ['ani'] }), { splitWith: 'bad_split' }],
    [
      split({ people: Array.from({ length: 51 }, (_, n) => `user${n}`) }),
      { splitWith: 'bad_split' },
    ],
    [custom('0'), { splitWith: 'bad_split' }],
    [custom('101'), { splitWith: 'split_over' }],
  ])('is refused: %#', (values, errors) => {
    // Compares the whole set of errors, so an additional one fails the test too.
    expect(outcome(buildTxnOps({ ...filled, ...values }, bookWith(), 'ani'))).toEqual(errors);
  });

  test('a transfer between currencies reads each amount in its own currency', () => {
    // `160,000` is read in IDR as 160,000, and `9.5` in USD as 950 cents. The outgoing side comes
    // first.
    const values = {
      direction: 'transfer',
      toAccountId: card.id,
      amount: '160,000',
      amountTo: '9.5',
    } as const;
    expect(outcome(buildTxnOps({ ...filled, ...values }, bookWith(), 'ani'))).toMatchObject([
      { direction: 'out', amount: 160_000, currency: 'IDR' },
      { direction: 'in', amount: 950, currency: 'USD' },
    ]);
  });
});

describe('an edit', () => {
  // Citra owes 40 of the 100, and the remaining 60 is the payer's own part, which isn't stored.
  const shares = { splitWith: [{ userId: 'citra', share: 40 }] };
  const entry = (fields: EntityFields['txn']) =>
    createTransaction({
      date: '2026-03-05',
      description: 'Tea',
      amount: 100,
      currency: 'IDR',
      direction: 'out',
      accountId: cash.id,
      ...fields,
    });

  // Budi edits what Ani recorded.
  test.each<[string, EntityFields['txn'], Partial<TxnForm>, object]>([
    ['sends nothing without a change', shares, {}, []],
    ['keeps a named payer', { ...shares, paidBy: 'ani' }, {}, []],
    [
      'removes a split',
      { ...shares, paidBy: 'budi' },
      split({ on: false }),
      [{ splitWith: null, paidBy: null }],
    ],
    [
      'names a payer who is not the author',
      shares,
      split({ mode: 'custom', payer: 'budi', people: ['citra'], custom: { citra: '40' } }),
      [{ paidBy: 'budi' }],
    ],
    [
      'keeps the parties of a repayment',
      { paidBy: 'budi', payTo: 'ani' },
      { amount: '90' },
      [{ amount: 90 }],
    ],
    [
      'drops the counterparty on a cash account',
      { accountId: loans.id, counterparty: 'Shop' },
      { accountId: cash.id },
      [{ accountId: cash.id, counterparty: null }],
    ],
    ['refuses an amount below the shares', shares, { amount: '39' }, { splitWith: 'split_over' }],
    ['refuses another currency', {}, { accountId: card.id }, { accountId: 'other_currency' }],
  ])('%s', (_, stored, values, expected) => {
    const created = entry(stored);
    const state = bookWith(created);
    // The same transaction serves as the opened and the current one, so these cases can't be
    // refused as outdated.
    const txn = state.txns.get(created.id)!;
    const form = { ...formOf(txn, 'budi', 'en'), ...values };
    // Only differing fields are expected. A missing value and null count as equal, and null in an
    // operation removes what was stored.
    expect(outcome(buildTxnOps(form, state, 'budi', txn))).toEqual(expected);
  });

  // Shares go to Citra, Dodi and Budi in that order. Ani's part is what remains, so `shared(34,
  // 33)` leaves her 33 of 100.
  const shared = (...amounts: number[]) => ({
    splitWith: amounts.map((share, index) => ({
      userId: ['citra', 'dodi', 'budi'][index]!,
      share,
    })),
  });

  // Ani paid 100. Whoever stands first gets the odd unit.
  test.each<[string, number[], (split: SplitForm) => Partial<TxnForm>, object]>([
    ['sends nothing without a change', [34, 33], () => ({}), []],
    [
      'leaves them with a new title',
      [33, 33],
      () => ({ description: 'A' }),
      [{ description: 'A' }],
    ],
    [
      'shares a corrected amount',
      [33, 33],
      () => ({ amount: '1001' }),
      [{ amount: 1001, ...shared(334, 333) }],
    ],
    [
      'keeps the payer behind somebody',
      [34, 33],
      () => ({ amount: '103' }),
      [{ amount: 103, ...shared(35, 34) }],
    ],
    [
      'counts a person who is added',
      [33, 33],
      (split) => ({ split: { ...split, people: [...split.people, 'budi'] } }),
      [shared(25, 25, 25)],
    ],
    [
      'counts the former payer',
      [33, 33],
      (split) => ({ split: withPayer(split, 'citra') }),
      [{ splitWith: ['ani', 'dodi'].map((userId) => ({ userId, share: 33 })), paidBy: 'citra' }],
    ],
    [
      'sends nothing when the same payer is chosen',
      [34, 33],
      (split) => ({ split: withPayer(split, 'ani') }),
      [],
    ],
  ])('of equal shares %s', (_, amounts, change, expected) => {
    const created = entry(shared(...amounts));
    const state = bookWith(created);
    const txn = state.txns.get(created.id)!;
    const form = formOf(txn, 'budi', 'en');
    // The form has to find the order of people that gives the stored shares. For 34 and 33 that is
    // Citra, Ani, Dodi, so 103 gives Citra the odd unit: 35, 34 and 34. For 33 and 33 Ani stands
    // first, so 1001 gives 334 to her and to Citra, and 333 to Dodi.
    const result = buildTxnOps({ ...form, ...change(form.split) }, state, 'budi', txn);
    expect(outcome(result)).toEqual(expected);
  });

  test("a split of a webhook's expense names the user as payer", () => {
    const created = entry({});
    const state = bookWith(created);
    // Only this copy has the webhook as author. That is enough, because both the form and the
    // choice of payer read the author from the opened transaction.
    const txn = { ...state.txns.get(created.id)!, createdBy: ledgerWebhookAuthor };
    const form = formOf(txn, 'budi', 'en');
    // The mode is already `custom`, since formOf gives that to an expense without shares. Budi
    // isn't the author, so `paidBy` has to be sent.
    const split = { ...form.split, on: true, people: ['citra'], custom: { citra: '40' } };
    expect(outcome(buildTxnOps({ ...form, split }, state, 'budi', txn))).toEqual([
      { paidBy: 'budi', ...shares },
    ]);
  });

  const outdated = { form: OUTDATED };
  const paidByBudi: Partial<SplitForm> = {
    mode: 'custom',
    payer: 'budi',
    people: ['citra'],
    custom: { citra: '40' },
  };

  // The columns are what was stored, what somebody else changed, what Budi then enters and the
  // outcome. A save is refused only if both sides touch the amount, direction, shares or payer,
  // and a split exists on opening, now or in the form. A changed note on either side does no harm,
  // and with no split the later amount of 300 simply wins.
  test.each<[string, EntityFields['txn'], EntityFields['txn'], Partial<TxnForm>, object]>([
    ['the people, then the amount', shared(33, 33), shared(50), { amount: '200' }, outdated],
    ['the amount, then the people', shares, { amount: 200 }, custom('40'), outdated],
    ['the amount, then the payer', shares, { amount: 30 }, split(paidByBudi), outdated],
    ['the payer, then the amount', shares, { paidBy: 'budi' }, { amount: '200' }, outdated],
    ['a new split, then the amount', {}, shares, { amount: '30' }, outdated],
    ['a removed split, then the amount', shares, { splitWith: null }, { amount: '200' }, outdated],
    ['the amount, then a new split', {}, { amount: 30 }, custom('40'), outdated],
    ['a new split, then expense to income', {}, shares, { direction: 'in' }, outdated],
    ['expense to income, then a new split', {}, { direction: 'in' }, custom('40'), outdated],
    ['the amount, then the note', shares, { amount: 200 }, { note: 'A' }, [{ note: 'A' }]],
    ['the note, then the amount', shares, { note: 'A' }, { amount: '200' }, [{ amount: 200 }]],
    ['an amount that nobody shares', {}, { amount: 200 }, { amount: '300' }, [{ amount: 300 }]],
  ])('of what somebody else has changed meanwhile: %s', (_, stored, theirs, values, expected) => {
    const created = entry(stored);
    const opened = bookWith(created).txns.get(created.id)!;
    // Their change goes only into this second book, so `opened` still shows the transaction as
    // Budi first saw it.
    const now = bookWith(created, editTransaction(created.id, theirs));
    const form = { ...formOf(opened, 'budi', 'en'), ...values };
    expect(outcome(buildTxnOps(form, now, 'budi', opened))).toEqual(expected);
  });

  test('is refused once somebody has voided the transaction', () => {
    const created = entry({});
    const opened = bookWith(created).txns.get(created.id);
    const now = bookWith(created, voidTransaction(created.id));
    // This check comes before all others and returns at once, so the form's own values don't
    // matter.
    expect(outcome(buildTxnOps(filled, now, 'ani', opened))).toEqual({ form: 'voided' });
  });
});

test('voiding either side of a transfer voids both, and needs a reason', () => {
  const side = ({ id }: BuiltOp) => ({ accountId: id, currency: 'IDR' });
  // `transferOps` takes amounts as numbers in minor units, so both replace the text that `filled`
  // brings along.
  const { ops } = transferOps({
    ...filled,
    amount: 5,
    amountTo: 5,
    from: side(cash),
    to: side(loans),
  });
  const state = bookWith(...ops);
  const incoming = state.txns.get(ops[1].id)!;
  // Starting from the incoming side must void the outgoing one as well, in the order of `ops` and
  // with the reason trimmed.
  expect(outcome(buildVoidOps(state, incoming, ' Wrong '))).toMatchObject(
    ops.map(({ id }) => ({ t: 'void', id, reason: 'Wrong' })),
  );
  // A reason made only of a space and an invisible mark counts as missing.
  expect(outcome(buildVoidOps(state, incoming, ' \u200f'))).toEqual({ reason: 'required' });

  // Builds a book from just the given operations and asks about the incoming side, which must
  // therefore be among them.
  const isHalf = (...extra: BuiltOp[]) => {
    const book = bookWith(...extra);
    const txn = book.txns.get(ops[1].id)!;
    return isHalfTransfer(txn, transferSides(book, txn));
  };
  const voids = ops.map(({ id }) => voidTransaction(id));
  // A transfer is whole while both sides stand, and also once both are voided.
  expect([isHalf(...ops), isHalf(...ops, ...voids)]).toEqual([false, false]);
  // It is half when the outgoing side was never recorded, or when that side alone is voided.
  expect([isHalf(ops[1]), isHalf(...ops, voids[0]!)]).toEqual([true, true]);
});

test('renaming an account keeps its negative opening balance', () => {
  const state = bookWith();
  const account = state.accounts.get(card.id);
  // The opening balance of -1230 cents becomes Indonesian text in the form. It has to be read back
  // as the same number, or the edit would send more than the name.
  const form = { ...accountFormOf(state, 'id', account), name: 'Credit' };
  expect(outcome(buildAccountOps(form, account))).toEqual([{ name: 'Credit' }]);
});

test('an opening balance keeps its size while another currency is typed', () => {
  const typed = { ...accountFormOf(bookWith(), 'en'), name: 'Gulf', opening: '1,500' };
  // The code passes through `B` and `BH`, which aren't currencies yet. `1,500` must keep meaning
  // fifteen hundred all the way, so that BHD gives 1,500,000 minor units and not 1500.
  const form = ['', 'B', 'BH', 'BHD'].reduce(
    (old, typedCode) => withCurrency(old, { isOther: true, typedCode }, 'en'),
    typed,
  );
  expect(outcome(buildAccountOps(form))).toMatchObject([
    { currency: 'BHD', openingBalance: 1_500_000 },
  ]);
});

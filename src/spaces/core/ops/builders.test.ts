/*
 * Pins down what the builders produce and refuse. Valid changes are mostly compared as encoded
 * text, so that the order of the fields and the absence of keys are checked too. Refused ones are
 * compared by their error codes, first through the builders' exceptions and then directly through
 * `checkFields`.
 */
import { expect, test } from 'vitest';
import {
  addChecklistItem,
  createAccount,
  createTask,
  deleteEntity,
  snapshotOp,
  submitResponse,
  transferOps,
  updateNote,
  voidTransaction,
} from './builders';
import { checkFields, sanitizeFields } from './entityFields';
import { decodeOp, encodeOp } from './opFormat';

const ID = 'entity-1';
const transfer = {
  date: '2025-01-01',
  description: 'Move',
  amount: 500,
  from: { accountId: 'account-1', currency: 'USD' },
  to: { accountId: 'account-2', currency: 'IDR' },
};

test('operations are written with cleaned fields in a fixed order', () => {
  // The input names `due` first, yet `title` is written first, because the order comes from the
  // entity's rules. The null stays in the operation, since it removes the date.
  expect(encodeOp(createTask({ due: null, title: '  a\tb\r\n\u202ec ' }, ID).op)).toBe(
    '{"v":1,"t":"put","e":"task","id":"entity-1","f":{"title":"a b c","done":false,"due":null}}',
  );
  // An empty text is allowed for an item. " a " equals "a" once cleaned, so it is dropped as a
  // duplicate.
  expect(encodeOp(addChecklistItem('note-001', '', 5, ID, ['a', ' a ', 'b']).op)).toContain(
    '"f":{"noteId":"note-001","text":"","labels":["a","b"],"done":false,"pos":5}',
  );
  // A body keeps its line breaks, unified to "\n", and its trailing space, unlike a title.
  expect(updateNote(ID, { body: 'a\r\nb\rc ' }).op).toMatchObject({ f: { body: 'a\nb\nc ' } });
  expect(encodeOp(voidTransaction(ID, '  ').op)).toBe('{"v":1,"t":"void","id":"entity-1"}');
  // The first three are valid JSON but not objects, and the last doesn't parse. All give null
  // instead of throwing.
  expect(['[1]', 'null', '42', '{'].map(decodeOp)).toEqual([null, null, null, null]);
});

test('a transfer is two transactions of one group, each in its own currency', () => {
  const { group, ops } = transferOps({ ...transfer, amountTo: 80_000 });
  expect(ops).toMatchObject([
    { op: { f: { direction: 'out', amount: 500, ...transfer.from, transferGroupId: group } } },
    { op: { f: { direction: 'in', amount: 80_000, ...transfer.to, transferGroupId: group } } },
  ]);
});

/**
 * 30 answers of 2000 emoji, at four bytes each in UTF-8, come to 240,000 bytes. The expected
 * message names only the operation, so each answer passes by itself.
 */
const hugeAnswers = Object.fromEntries(
  Array.from({ length: 30 }, (_, n) => [`q${n}`, '😀'.repeat(2000)]),
);

// A message lists all errors and not just the first. Missing fields follow the invalid ones, as in
// the account's case.
test.each<[string, () => unknown]>([
  ['title empty, id bad_id', () => createTask({ title: '   ' }, 'short')],
  ['title too_long', () => createTask({ title: '😀'.repeat(201) })],
  ['currency bad_currency, name required, kind required', () => createAccount({ currency: 'idr' })],
  ['op too_large', () => submitResponse(ID, hugeAnswers)],
  ['id bad_id, reason too_long', () => voidTransaction('a.b', 'x'.repeat(201))],
  ['e use_void', () => deleteEntity('txn', ID)],
  ['amountTo required', () => transferOps(transfer)],
  ['upto bad_seq', () => snapshotOp({}, 2.5)],
])('a builder refuses with "%s"', (message, build) => {
  expect(build).toThrow(`invalid entry: ${message}`);
});

test('field errors name the rule that failed', () => {
  const twice = [
    { userId: 'a', share: 1 },
    { userId: 'a', share: 0 },
  ];
  // Missing required fields are not reported here, because `requireAll` is off. `note` may be
  // null, but `date` may not.
  expect(checkFields('txn', { date: null, amount: 1.5, splitWith: twice, note: null })).toEqual({
    date: 'bad_date',
    amount: 'bad_amount',
    splitWith: 'bad_split',
  });
  // 200 emoji are 400 UTF-16 units and still fit, while 201 are refused above, so the limit counts
  // code points.
  expect(checkFields('task', { title: '😀'.repeat(200), labels: [' '] })).toEqual({
    labels: 'bad_label',
  });
  expect(checkFields('task', [], true)).toEqual({ '': 'not_object', title: 'required' });
  expect(checkFields('response', { answers: { q1: true } })).toEqual({ answers: 'bad_answers' });
});

const rating = { id: 'r', kind: 'rating', label: 'R' };
/**
 * A question that is shown only when the rating `r` has the given answer. "5" is accepted below
 * and "6" is refused, so a rating without a maximum ends at 5.
 */
const shownAt = (value: string) => ({
  id: 't',
  kind: 'text',
  label: 'T',
  showIf: { field: 'r', op: 'eq', value },
});

test.each<[string, object[]]>([
  ['a condition on a later question', [shownAt('5'), rating]],
  ['a condition beyond the scale', [rating, shownAt('6')]],
  ['a rating with a minimum', [{ ...rating, min: 3 }]],
  ['a repeated id', [rating, rating]],
  ['an unknown key', [{ ...rating, placeholder: '' }]],
  ['a required section', [{ ...rating, kind: 'section', required: true }]],
  ['options that are equal after cleaning', [{ ...rating, kind: 'choice', options: ['a', ' a'] }]],
  ['more picks than options', [{ ...rating, kind: 'multi', options: ['a', 'b'], max: 3 }]],
])('questions are refused for %s', (_, fields) => {
  expect(checkFields('form', { fields })).toEqual({ fields: 'bad_fields' });
});

test('valid questions keep only what is set', () => {
  // `required: false` and an empty `help` say nothing, so cleaning removes them.
  const fields = [{ ...rating, required: false, help: '' }, shownAt('5')];
  expect(sanitizeFields('form', { fields }).fields).toEqual({ fields: [rating, shownAt('5')] });
});

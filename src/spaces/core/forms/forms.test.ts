/*
 * These tests run the form rules from a single answer up to the exported results. Tables of
 * accepted and refused values drive `answerProblem` and `buildFields`, while hand-written forms
 * cover conditions and results. The results test builds its state from operations through
 * `stateOf`, so `tally`, `stats` and `formCsv` all read the same two responses.
 */
import { expect, test } from 'vitest';
import { createForm, submitResponse } from '#/spaces/core/ops/builders';
import type { FormField } from '#/spaces/core/types';
import { stateOf } from '#test/spaceSeed';
import { answerProblem } from './answerProblem';
import { checkAnswers } from './answers';
import { blankDraft, buildFields, type FieldDraft, nextFieldId } from './fieldDrafts';
import { formCsv, stats, tally } from './formQueries';

/**
 * The label repeats the id, so the header of the export can be checked against ids.
 */
const question = (id: string, rest: Partial<FormField>): FormField => ({
  id,
  kind: 'text',
  label: id,
  ...rest,
});
const options = ['a', 'b'];

// Each row holds the settings of a question, the values it accepts and the values it refuses.
// Three emoji pass `max: 3` although they take six UTF-16 units, and an empty text passes `min: 2`
// because the question isn't required. With `other`, one entry outside the options is accepted but
// two are not.
test.each<[Partial<FormField>, unknown[], unknown[]]>([
  [{ kind: 'text', min: 2, max: 3 }, ['', '😀😀😀'], ['a', 'abcd', 'a\nb', 12]],
  [{ kind: 'longtext', required: true }, ['a\nb'], ['', undefined, 'a\u202e']],
  [{ kind: 'number', integer: true, min: 0 }, [0, 7], [-1, 1.5, '3', 1e15]],
  [{ kind: 'rating' }, [1, 5], [0, 6, 4.5]],
  [{ kind: 'time' }, ['09:00'], ['9:00', '24:00']],
  [
    { kind: 'email' },
    ['a.b+c@mail.co.id'],
    ['@a.id', 'a..b@a.id', 'a@b', 'a@-b.id', 'a@b@c.id', 'a@b.c1'],
  ],
  [{ kind: 'phone' }, ['+62 (21) 555-1'], ['123456', '12+3456789', '1234567a']],
  [
    { kind: 'url' },
    ['HTTP://a.id:80/x?y@z'],
    ['ftp://a.id', 'http://u@a.id', 'http://a.id:123456', 'http://a.id./', 'http://a.id/ x'],
  ],
  [{ kind: 'choice', options }, ['a'], ['c', ['a']]],
  [
    { kind: 'multi', options, other: true },
    [[], ['a', 'x']],
    [['x', 'y'], ['a', 'a'], [' x'], 'a'],
  ],
  [{ kind: 'section' }, [undefined], ['x']],
])('answers to %j', (rest, good, bad) => {
  // Good and bad values go through together, so a good value that is refused and a bad one that is
  // accepted both break the equality.
  expect([...good, ...bad].filter((value) => !answerProblem(question('q', rest), value))).toEqual(
    good,
  );
});

test('conditions hide questions, and the answers of hidden questions are dropped', () => {
  const form = {
    fields: [
      question('rate', { kind: 'rating' }),
      question('again', { kind: 'yesno', showIf: { field: 'rate', op: 'eq', value: '3' } }),
      question('why', { required: true, showIf: { field: 'again', op: 'ne', value: 'yes' } }),
    ],
  };
  // Without a rating `again` is hidden, and that hides `why` too, although an unanswered `again`
  // isn't "yes".
  expect(checkAnswers(form, {}).visible.map(({ id }) => id)).toEqual(['rate']);
  // The number 3 meets the condition value '3'. `again` is now visible but unanswered, which
  // satisfies `ne`, so `why` is shown and its missing answer is a problem.
  const { problems, answers } = checkAnswers(form, { rate: 3 });
  expect([[...problems], answers]).toEqual([[['why', 'required']], null]);
  // A rating of 4 hides `again` and, through it, `why`, so both of their answers are dropped.
  expect(checkAnswers(form, { rate: 4, again: 'no', why: 'x' }).answers).toEqual({ rate: 4 });
});

test('results are counted, summed up and exported', () => {
  const [pick, score] = [
    question('pick', { kind: 'multi', options, other: true }),
    question('score', { kind: 'number' }),
  ];
  const state = stateOf('form', [
    createForm({ title: 'F', fields: [pick, score] }, 'form-001'),
    submitResponse('form-001', { pick: ['a', '=x'], score: 1 }),
    { ...submitResponse('form-001', { pick: ['a'], score: 4 }), by: 'budi' },
  ]);
  // Option a is picked twice and b never; '=x' is no option and lands in the last row.
  expect(tally(state, 'form-001', pick)?.map(({ count }) => count)).toEqual([2, 0, 1]);
  expect(stats(state, 'form-001', score)).toEqual({ count: 2, avg: 2.5, min: 1, max: 4 });
  const guest = { who: 'Guest', at: 0, answers: {} };
  // The cell with '=x' gets an apostrophe ahead of that part, the guest's missing answers become
  // empty cells, and the final line break yields the last empty string.
  expect(
    formCsv(state, 'form-001', (id) => id.toUpperCase(), { who: 'Who', when: 'When' }, [
      guest,
    ]).split('\r\n'),
  ).toEqual([
    'Who,When,pick,score',
    `ANI,1970-01-01T00:00:02.000Z,"a;' =x",1`,
    'BUDI,1970-01-01T00:00:03.000Z,a,4',
    'Guest,1970-01-01T00:00:00.000Z,,',
    '',
  ]);
});

// Each row changes the second draft, then names the expected problem and the fields that must come
// out even when there is one. The two options plus `other` make a `max` of 3 valid for `multi`.
test.each<[Partial<FieldDraft>, string | undefined, Partial<FormField>]>([
  [{ label: ' ', kind: 'choice' }, 'label', {}],
  [{ kind: 'choice', options: 'a\n a \n' }, 'options', { options: ['a'] }],
  [{ min: '5', max: '3' }, 'range', { min: 5, max: 3 }],
  [{ kind: 'number', min: 'x' }, 'range', {}],
  [{ kind: 'number', min: '-5', max: '2,5' }, undefined, { min: -5, max: 2.5 }],
  [{ kind: 'number', max: '15.000' }, undefined, { max: 15_000 }],
  [{ kind: 'multi', options: 'a\nb', other: true, max: '3' }, undefined, { max: 3 }],
  [{ kind: 'rating', max: '11' }, 'range', {}],
  [{ cond: { field: 'q1', op: 'eq', value: 'maybe' } }, 'condition', {}],
  [
    { cond: { field: 'q1', op: 'eq', value: 'no' } },
    undefined,
    { showIf: { field: 'q1', op: 'eq', value: 'no' } },
  ],
])('the draft %j has the problem %s', (change, problem, field) => {
  // The first draft is a yes/no question, so a condition on it can ask for "no" but not for
  // "maybe".
  const drafts = [
    { ...blankDraft('q1', 'yesno'), label: 'First' },
    { ...blankDraft('q3'), label: 'Second', ...change },
  ];
  // Under the 'id' locale a comma marks decimals and a dot groups thousands: '2,5' is 2.5 and
  // '15.000' is 15000.
  const { fields, problems } = buildFields(drafts, 'id');
  expect(problems.get('q3')).toBe(problem);
  expect(fields[1]).toMatchObject(field);
  // The next id follows the highest number in use, not the count of drafts, which would give q3
  // again.
  expect(nextFieldId(drafts)).toBe('q4');
});

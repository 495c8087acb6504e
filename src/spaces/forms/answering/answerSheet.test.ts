/*
 * Runs entries through the sheet and back: typed input becomes an answer or a named problem,
 * hidden questions drop out, and earlier answers survive the round trip. The two tables share a
 * helper that builds a sheet with a single question. The later tests set up their own fields,
 * since they depend on several questions, on the language or on the hints.
 */
import { expect, test } from 'vitest';
import type { FormField } from '#/spaces/core/types';
import { type Entry, firstEntries, readSheet } from './answerSheet';
import { limitHints } from './questionTexts';

type Setup = Omit<FormField, 'id' | 'label'>;
const question = (setup: Setup, id = 'q'): FormField => ({ id, label: 'Question', ...setup });
/**
 * The 'id' at the end is a language code, not a field name. The numbers in both tables are
 * therefore read with a decimal comma and with dots between thousands.
 */
const read = (setup: Setup, entry: Entry) =>
  readSheet([question(setup)], new Map([['q', entry]]), 'id');
/**
 * `other` allows a text outside the options, such as the milk below.
 */
const drinks = { options: ['Tea', 'Coffee'], other: true };

// A zero counts as an answer even where one is required, while blank text counts as none. In the
// multi rows, an "Other" text equal to a listed pick is merged with it, so 'Tea' is sent once.
test.each<[Setup, Entry, unknown]>([
  [{ kind: 'number' }, { value: '12,5' }, 12.5],
  [{ kind: 'number' }, { value: '15.000' }, 15_000],
  [{ kind: 'number', required: true }, { value: '0' }, 0],
  [{ kind: 'number' }, { value: '  ' }, undefined],
  [{ kind: 'phone' }, { value: '0812 3456 789 ' }, '0812 3456 789'],
  [{ kind: 'choice', ...drinks }, { other: ' Milk ' }, 'Milk'],
  [{ kind: 'choice', ...drinks }, { other: '' }, undefined],
  [{ kind: 'multi', ...drinks }, { value: ['Coffee'], other: 'Milk ' }, ['Coffee', 'Milk']],
  [{ kind: 'multi', ...drinks }, { value: ['Tea'], other: 'Tea' }, ['Tea']],
  [{ kind: 'multi', ...drinks }, { value: [], other: '' }, undefined],
])('%j with %j sends %j', (setup, entry, answer) => {
  expect({ ...read(setup, entry).answers }).toEqual({ q: answer });
  // Needed beside the line above: a refused sheet has null answers, which spread to an empty
  // object and would also match an expected undefined.
  expect(read(setup, entry).problems.size).toBe(0);
});

// One problem makes the answers of the whole sheet null. An unreadable number such as '1,234.5'
// has to be reported even though the question is optional; treating it as blank would lose it
// unnoticed. Blank text in a required question is reported as missing, not as malformed.
test.each<[Setup, Entry, string]>([
  [{ kind: 'number' }, { value: '1,234.5' }, 'number'],
  [{ kind: 'number', required: true }, { value: 'Infinity' }, 'number'],
  [{ kind: 'number', integer: true }, { value: '1,5' }, 'integer'],
  [{ kind: 'number', max: 9 }, { value: '10' }, 'range'],
  [{ kind: 'text', required: true }, { value: ' ' }, 'required'],
  [{ kind: 'longtext', required: true }, { value: '\n' }, 'required'],
  [{ kind: 'text', min: 3 }, { value: '😀😀' }, 'tooShort'],
  [{ kind: 'longtext', max: 2 }, { value: 'abc' }, 'tooLong'],
  [{ kind: 'text' }, { value: 'a\nb' }, 'invalid'],
  [{ kind: 'time' }, { value: '9:30' }, 'time'],
  [{ kind: 'multi', min: 2, ...drinks }, { value: ['Tea'] }, 'picks'],
  [{ kind: 'dropdown', required: true, ...drinks }, { other: ' ' }, 'required'],
])('%j with %j is refused as "%s"', (setup, entry, problem) => {
  const { answers, problems } = read(setup, entry);
  expect([answers, problems.get('q')]).toEqual([null, problem]);
});

// The ids are names that plain objects inherit, so a careless lookup by id would find something
// that nobody entered.
test('a hidden question neither blocks nor is sent, whatever the ids are', () => {
  const showIf = { field: '__proto__', op: 'eq', value: 'yes' } as const;
  const fields = [
    question({ kind: 'yesno' }, '__proto__'),
    question({ kind: 'number', required: true, showIf }, 'constructor'),
  ];
  // Starts from blank entries and fills in both questions, so the hidden one has input as well.
  const sheet = (coming: string, guests: string) =>
    readSheet(
      fields,
      new Map(firstEntries(fields, 'en'))
        .set('__proto__', { value: coming })
        .set('constructor', { value: guests }),
      'en',
    );
  // Compared as text, because `__proto__: 'no'` in an object literal would set the prototype
  // instead of a property. The unreadable 'many' is ignored here, as its question is hidden; with
  // 'yes' it becomes a problem.
  expect(JSON.stringify(sheet('no', 'many').answers)).toBe('{"__proto__":"no"}');
  expect([...sheet('yes', 'many').problems]).toEqual([['constructor', 'number']]);
  expect(JSON.stringify(sheet('yes', '2').answers)).toBe('{"__proto__":"yes","constructor":2}');
  expect(sheet('yes', '2').fingerprint).not.toBe(sheet('yes', '3').fingerprint);
});

test('earlier answers come back unchanged from the sheet', () => {
  const fields = [
    question({ kind: 'multi', ...drinks }, 'a'),
    question({ kind: 'dropdown', ...drinks }, 'b'),
    question({ kind: 'number' }, 'c'),
    question({ kind: 'rating' }, 'd'),
    question({ kind: 'number' }, 'e'),
  ];
  // The numbers are chosen to break a careless round trip: 1e-7 turns into exponent notation with
  // `String`, and 1.234 written with a dot would be read as 1234 in 'id'.
  const answers = { a: ['Coffee', 'Milk'], b: 'Juice', c: 1e-7, d: 4, e: 1.234 };
  for (const lang of ['en', 'id'] as const) {
    const entries = firstEntries(fields, lang, answers);
    // 'Milk' isn't a listed option, so it comes back as the "Other" text, apart from the listed
    // pick.
    expect(entries.get('a')).toEqual({ value: ['Coffee'], other: 'Milk' });
    expect({ ...readSheet(fields, entries, lang).answers }).toEqual(answers);
  }
});

// A truthiness check would lose the minimum of 0. The first hint is the one for whole numbers, so
// the limit is expected second.
test('a limit of zero is a limit', () => {
  const hints = limitHints(question({ kind: 'number', min: 0, integer: true }));
  expect(hints).toHaveLength(2);
  expect(hints[1]).toMatch(/ 0\.$/);
});

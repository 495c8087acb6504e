/*
 * Checks how field drafts and typed answers are accepted, with several values set right at a limit
 * or one step past it. Drafts go through buildModuleFields and answers through
 * normalizeModuleAnswers, where one bad part makes the whole result undefined. The ids
 * `constructor` and `__proto__` prove that names which plain objects inherit work as field ids.
 */
import { expect, test } from 'vitest';
import type { ModuleField } from '#/net/types';
import { getModuleAnswer, isModuleDate, normalizeModuleAnswers, withText } from './moduleAnswers';
import { buildModuleFields, newModuleField } from './moduleFields';

// An emoji is two UTF-16 units but one code point, so 80 of them still fit the label limit. `a`
// and `A` are different options, blank lines are dropped, and the last rows have one option,
// eleven options and an option of 61 characters.
test.each([
  ['😀'.repeat(80), ' a \n\n  \nA', ['a', 'A']],
  ['😀'.repeat(81), 'a\nb', undefined],
  [' ', 'a\nb', undefined],
  ['Size', 'a\n a', undefined],
  ['Size', 'a', undefined],
  ['Size', [...'abcdefghijk'].join('\n'), undefined],
  ['Size', `a\n${'b'.repeat(61)}`, undefined],
])('a choice field is built from its draft (%#)', (label, optionLines, options) => {
  const draft = { ...newModuleField(), kind: 'choice' as const, label, optionLines };
  expect(buildModuleFields([draft])?.[0]?.options).toEqual(options);
});

test('a module date exists in the calendar', () => {
  // 2000 is a leap year because 400 divides it; 1900 is not, as only 100 does.
  const valid = ['2024-02-29', '2000-02-29', '0001-01-01', '9999-12-31'];
  const invalid = [
    '2023-02-29',
    '1900-02-29',
    '2024-13-01',
    '2024-04-31',
    '0000-01-01',
    '2024-1-01',
  ];
  expect([...valid, ...invalid].filter(isModuleDate)).toEqual(valid);
});

const fields: ModuleField[] = [
  { id: 'sum', label: 'Sum', kind: 'number', required: false },
  { id: 'constructor', label: 'Note', kind: 'text', required: false },
];

// The length limit covers the answers together: 1 + 999 code points make 1000 and pass, 2 + 999
// make 1001 and fail. An unknown id is refused even with an empty answer.
test.each<[Record<string, string>, object | undefined]>([
  [{ sum: ' -12,5 ', constructor: ' ' }, { sum: '-12.5' }],
  [{ sum: '15.000' }, { sum: '15000' }],
  [
    { sum: '1', constructor: '😀'.repeat(999) },
    { sum: '1', constructor: '😀'.repeat(999) },
  ],
  [{ sum: '12', constructor: '😀'.repeat(999) }, undefined],
  [{ sum: '1', gone: '' }, undefined],
  [{ constructor: 'a\0' }, undefined],
  [{}, undefined],
  ...['1,2.3', '+1', '1'.repeat(21), `0.${'1'.repeat(11)}`].map(
    (sum): [Record<string, string>, undefined] => [{ sum }, undefined],
  ),
])('answers are normalized or refused as a whole (%#)', (answers, expected) => {
  expect(normalizeModuleAnswers(fields, answers, 'id')).toEqual(expected);
});

test('"__proto__" is an ordinary field id', () => {
  expect(getModuleAnswer({}, '__proto__')).toBeUndefined();
  // Plain assignment to `__proto__` would reach the prototype setter and store no member, so the
  // JSON text would lack it.
  const answers = withText(withText({}, '__proto__', '1'), 'b', '2');
  expect(JSON.stringify(answers)).toBe('{"__proto__":"1","b":"2"}');
});

/*
 * Checks that typed numbers become plain text by the marks of each language, and that shown
 * numbers can be read again. The first table goes one way, from typed text to stored text. The
 * second goes from a value to the screen and back, which ties the two functions together.
 */
import { expect, test } from 'vitest';
import { numberText, readNumber } from './numbers';

// "15.000" is one group of three, so the language decides: the dot groups in Indonesian, which
// gives 15000, but is a decimal mark in English, where the zeros are dropped and 15 is left.
// "0.125" can't be grouped, because a group never starts with zero.
test.each<[string, string | undefined, string | undefined]>([
  // Typed, read in Indonesian, read in English.
  ['15.000', '15000', '15'],
  ['15,000', '15', '15000'],
  ['-1.234', '-1234', '-1.234'],
  ['1,234', '1.234', '1234'],
  ['1.500.000', '1500000', '1500000'],
  ['1,500,000', '1500000', '1500000'],
  ['0.125', '0.125', '0.125'],
  ['0,125', '0.125', '0.125'],
  ['1234.567', '1234.567', '1234.567'],
  [' 12,50 ', '12.5', '12.5'],
  ['007', '007', '007'],
  ['.5', '0.5', '0.5'],
  ['5.', '5', '5'],
  ...['1,234.5', '1.234.5', '0.123.456', '15 000', '+1', '1e5', '-', '.', 'x', ''].map(
    (typed): [string, undefined, undefined] => [typed, undefined, undefined],
  ),
])('"%s" is %s in Indonesian and %s in English', (typed, indonesian, english) => {
  expect([readNumber(typed, 'id'), readNumber(typed, 'en')]).toEqual([indonesian, english]);
});

test.each<[number | string, string, string]>([
  [1.234, '1,234', '1.234'],
  [1234, '1234', '1234'],
  [-1234567.5, '-1234567,5', '-1234567.5'],
  [-1.5e-7, '-0,00000015', '-0.00000015'],
  ['12.50', '12,50', '12.50'],
])('%s is shown as %s in Indonesian and %s in English, and read back', (value, ...shown) => {
  // The index picks the expected text, so the languages must stand in the order of the table's
  // columns.
  for (const [at, lang] of (['id', 'en'] as const).entries()) {
    expect(numberText(value, lang)).toBe(shown[at]);
    // Compared as numbers, because reading drops trailing zeros: '12.50' comes back as '12.5'.
    expect(Number(readNumber(shown[at]!, lang))).toBe(Number(value));
  }
});

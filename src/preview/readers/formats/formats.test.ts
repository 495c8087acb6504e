/*
 * Runs format codes from parsing to shown text. A helper parses a code for a locale and formats
 * one value on the 1900 date system. The tables pair codes with the expected text, where null
 * means that the caller has to fall back to the general form. Fractions are also compared with an
 * exhaustive search.
 */
import { expect, test } from 'vitest';
import { formatSheetNumber } from './formatSheetNumber';
import { formatColor, parseNumberFormat } from './numberFormat';
import { separatorsOf } from './separators';

const shown = (code: string, value: number, locale = 'en') =>
  formatSheetNumber(value, parseNumberFormat(code, locale), {
    separators: separatorsOf(locale),
    is1904: false,
  });

const PHONE = '[<=9999999]###-####;(###) ###-####';
/**
 * The negative section brings its own parentheses, so no minus is added. `_(` and `* ` each become
 * one space, and the outer ones are trimmed.
 */
const ACCOUNTING = '_("$"* #,##0.00_);_("$"* \\(#,##0.00\\);_("$"* "-"??_);_(@_)';

// 1.005 is scaled to 100.5 in decimal and rounds to 101, hence 1.01. -0.001 loses its sign because
// only zeros are left, and 1e308 as a percentage overflows to Infinity, which gives null.
test.each([
  ['0.00', 1.005, '1.01'],
  ['0.00', -0.001, '0.00'],
  ['0.00', 1e-7, '0.00'],
  ['#,##0', 1e21, '1e+21'],
  ['#,##0.00', -1234.5, '-1,234.50'],
  [ACCOUNTING, -1234.5, '$ (1,234.50)'],
  [ACCOUNTING, 0, '$ -'],
  ['[$€-407] #,##0,', 1234567, '€ 1,235'],
  ['0%', 0.285, '29%'],
  ['0%', 1e308, null],
  ['0.0"%"', 12.5, '12.5%'],
  ['0.0\\%', 12.5, '12.5%'],
  ['0 "E"', 12, '12 E'],
  ['0.00E+00', 12345, '1.23E+04'],
  ['#.##', 0.5, '.5'],
  ['.00', 0.5, '.50'],
  ['#,###', 0, ''],
  ['00000', 42, '00042'],
  [';;;', 5, ''],
  ['0"a;b";"open', 5, '5a;b'],
  ['[Red]General', 5, null],
  ['[>5]0;[<0]0', 3, null],
  [PHONE, 5551234, '555-1234'],
  [PHONE, 5551234567, '(555) 123-4567'],
  ['# ?/4', -2.3, '-2 1/4'],
  ['#\\ ?/?', 3.5, '3 1/2'],
  ['# ?/?', 2.99, '3'],
  ['[Red]# ?/?', 0.5, null],
  ['0.0;@', -5, '-5.0'],
  ['"days"', 3, 'days'],
  ['[=0]"";dd/mm/yyyy', 0, ''],
  ['[=0]"";dd/mm/yyyy', 45292, '01/01/2024'],
  ['dd/mm/yyyy;;', 0, ''],
  ['0.0;[Red]"due" d/m;@', 0, '0.0'],
  ['dd/mm/yyyy;@', 0, '30/12/1899'],
  ['dd/mm/yyyy', -1, null],
])('%s shows %d as %s', (code, value, expected) => {
  expect(shown(code, value)).toBe(expected);
});

test('uses Indonesian separators and the colour of the chosen section', () => {
  expect(shown('#,##0.0', 1234567.89, 'id')).toBe('1.234.567,9');
  const format = parseNumberFormat('[Blue]0;[RED]-0;[Black]0', 'en');
  expect([5, -5, 0].map((value) => formatColor(format, value))).toEqual([
    '#2563eb',
    '#e11d48',
    undefined,
  ]);
});

test('finds the same fraction as trying every denominator', () => {
  for (const [code, max] of [
    ['?/?', 9],
    ['??/??', 99],
    ['???/???', 999],
  ] as const) {
    // 1009 is a prime above the largest denominator, so odd steps rarely have an exact fraction,
    // while even ones reduce to a denominator of at most 360.
    for (let step = 1; step < 3000; step++) {
      const value = step % 2 ? step / 1009 : step / 720;
      const errorOf = (q: number) => Math.abs(value - Math.round(value * q) / q);
      let best = 1;
      // The margin equals the tolerance of the real search, so the smallest of equal denominators
      // wins: 1/2, not 2/4.
      for (let q = 2; q <= max; q++) if (errorOf(q) < errorOf(best) - 1e-12) best = q;
      const numerator = Math.round(value * best);
      expect(shown(code, value)).toBe(numerator ? `${numerator}/${best}` : '0');
    }
  }
});

test.each([
  ['dddd, d mmmm yyyy', 45292, 'id', 'Senin, 1 Januari 2024'],
  ['[$-409]ddd\\ MMM "of" yy;@', 45292, 'id', 'Mon Jan of 24'],
  ['mmmmm', 45450, 'en', 'J'],
  ['h:mm AM/PM', 0.75, 'en', '6:00 PM'],
  ['hh:mm a/p', 0, 'en', '12:00 A'],
  ['mm:ss.00', 12.3456 / 86_400, 'en', '00:12.34'],
  ['[h]:mm:ss', 1.5, 'en', '36:00:00'],
  ['yyyy-mm-dd', 59, 'en', '1900-02-28'],
  ['yyyy-mm-dd', 61, 'en', '1900-03-01'],
])('the date code %s shows %d in %s as %s', (code, serial, locale, expected) => {
  expect(shown(code, serial, locale)).toBe(expected);
});

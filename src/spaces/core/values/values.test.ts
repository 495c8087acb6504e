/*
 * Pins the edge cases of amounts, calendar days, periods and CSV cells. Tables hold most of the
 * cases, with one row for each rule that could easily break. Amounts are given in minor units and
 * days as year-month-day text, so the expected values depend on no display language.
 */
import { expect, test } from 'vitest';
import { csvCell } from './csvCell';
import {
  daysBetween,
  isYmd,
  type PeriodKind,
  type PeriodOptions,
  shiftPeriod,
  todayYmd,
} from './dates';
import { groupDigits, parseAmount, splitAmount } from './money';

// "1.500" shows the rule for the last mark: three digits don't fit the two decimals of USD, so the
// dot groups and 1500 dollars are 150000 cents, while KWD has three decimals and gets 1500 units.
// XYZ isn't in the table and falls back to two. Only a leading minus counts, so "1-2" is 12.
test.each<[string, string, number | null]>([
  ['Rp 1.500.000', 'idr', 1_500_000],
  ['1,5', 'IDR', 15],
  ['1.500', 'USD', 150_000],
  ['1,5', 'USD', 150],
  ['12.345,67', 'XYZ', 1_234_567],
  ['5.', 'USD', 500],
  ['-5', 'USD', -500],
  ['1-2', 'USD', 1200],
  ['.5', 'USD', 50],
  ['1.500', 'KWD', 1500],
  ['-', 'USD', null],
  ['9'.repeat(20), 'IDR', null],
])('%s typed in %s is %s', (text, currency, minor) => {
  expect(parseAmount(text, currency)).toBe(minor);
});

test('amounts are grouped and split without losing a unit', () => {
  // 5 is padded to "005" before the point is set, which gives 0.05. The sign is dropped, so a
  // caller has to add it.
  expect([groupDigits(123_456_789, 2), groupDigits(5, 2), groupDigits(-1_500_000, 0)]).toEqual([
    '1,234,567.89',
    '0.05',
    '1,500,000',
  ]);
  // 100 over 3 leaves 1 spare unit, which goes to the first part. Invalid input gives an empty
  // list and doesn't throw.
  expect([splitAmount(100, 3), splitAmount(2, 3), splitAmount(100, 0), splitAmount(-1, 2)]).toEqual(
    [[34, 33, 33], [1, 1, 0], [], []],
  );
});

test('only real days of the years 1900 to 2999 are dates', () => {
  expect(['2024-02-29', '1900-01-01', '2999-12-31'].every(isYmd)).toBe(true);
  expect(
    ['2023-02-29', '1899-12-31', '3000-01-01', '2024-1-05', '2024-13-01', '2024-04-00', 5].filter(
      isYmd,
    ),
  ).toEqual([]);
  // The leap day lies between the two, and the result is negative because the second day is the
  // earlier one.
  expect(daysBetween('2024-03-01', '2024-02-28')).toBe(-2);
  // Month 4 is May. Half past midnight local time is still the day before in UTC wherever the
  // clock is ahead of it, so this fails there if the day is taken from UTC.
  expect(todayYmd(new Date(2024, 4, 2, 0, 30))).toBe('2024-05-02');
});

// 5 May 2024 is a Sunday: it ends a week that starts on Monday but begins one with `weekStart` 0.
// The reversed custom range counts as 1 to 10 January, so one step back covers the ten days before
// it. A range with an impossible day falls back to the anchor.
test.each<[PeriodKind, string, number, PeriodOptions, string]>([
  ['day', '2024-03-01', -1, {}, '2024-02-29 2024-02-29'],
  ['week', '2024-05-05', 0, {}, '2024-04-29 2024-05-05'],
  ['week', '2024-05-01', 1, { weekStart: 0 }, '2024-05-05 2024-05-11'],
  ['month', '2024-01-31', 1, {}, '2024-02-01 2024-02-29'],
  ['month', '2024-12-05', 1, {}, '2025-01-01 2025-01-31'],
  ['year', '2024-06-05', -1, {}, '2023-01-01 2023-12-31'],
  [
    'custom',
    '2024-06-05',
    -1,
    { custom: { from: '2024-01-10', to: '2024-01-01' } },
    '2023-12-22 2023-12-31',
  ],
  [
    'custom',
    '2024-06-05',
    0,
    { custom: { from: '2024-02-30', to: '2024-03-01' } },
    '2024-06-05 2024-06-05',
  ],
])('the %s of %s moved by %i', (kind, anchor, steps, options, expected) => {
  const { from, to } = shiftPeriod(kind, anchor, steps, options);
  expect(`${from} ${to}`).toBe(expected);
});

// A spreadsheet may run a cell that starts like a formula, so an apostrophe goes before it, even
// when a blank or an invisible character comes first. The same holds after a semicolon or a line
// break inside the text.
test.each([
  ['plain', 'plain'],
  ['=1+1', "'=1+1"],
  [' +1', "' +1"],
  ['\u200b＝1', "'\u200b＝1"],
  ['\tx', "'\tx"],
  ['a;=1', `"a;'=1"`],
  ['a\n"@b', `"a\n'""@b"`],
  ['a,b', '"a,b"'],
])('the CSV cell of %j', (text, cell) => {
  expect(csvCell(text)).toBe(cell);
});

/*
 * Pins down the arithmetic behind the dashboard figures: sums, formulas, timelines, chart points
 * and the grouping of digits. Numbers go in and are compared as text, so a rounding error would
 * show up as different digits. Entries are listed newest first, because the latest answer is the
 * first one found and the chart turns that order round.
 */
import { expect, test } from 'vitest';
import { entryOf } from '#test/moduleSeed';
import { calculateDashboardEntries } from './calculations';
import { dashboardChart } from './chartGeometry';
import { formatDashboardNumber } from './decimals';
import { dashboardMetric } from './metrics';
import { dashboardTimeline } from './timeline';

const entriesOf = (values: string[]) => values.map((n, at) => entryOf({ n }, { id: `e${at}` }));

// Texts that aren't plain decimals are skipped, not counted as zero: 1.5 + 7 gives 8.5.
// 9007199254740993 is 2^53 + 1, which floating point can't hold. The last row has only refused
// texts, among them 33 whole digits and 11 decimals, so there is no sum at all.
test.each([
  [['0.1', '0.2'], '0.3'],
  [['1.50', 'abc', '007', ''], '8.5'],
  [['-0.0'], '0'],
  [['-0.5', '0.25'], '-0.25'],
  [['0.0000000001', '-0.0000000006'], '-0.0000000005'],
  [['99999999999999999999.9999999999', '0.0000000001'], '100000000000000000000'],
  [['9007199254740993', '9007199254740993'], '18014398509481986'],
  [['1.', '.5', '+1', '1,5', '1e3', ' 1', '1'.repeat(33), '0.12345678901'], undefined],
])('the sum of %j is %s', (values, sum) => {
  expect(dashboardMetric(entriesOf(values), { field: 'n', aggregate: 'sum' })).toBe(sum);
});

test('a metric without a sum counts the entries, or shows the latest answer as it is', () => {
  // The empty answer is passed over when looking for the latest, yet it counts as an entry.
  const entries = entriesOf(['', '1.50', '2']);
  expect([dashboardMetric(entries, {}), dashboardMetric(entries, { field: 'n' })]).toEqual([
    3,
    '1.50',
  ]);
});

test.each([
  ['5', 'subtract', '7.25', '-2.25'],
  ['0.3', 'subtract', '0.1', '0.2'],
  ['-1.1', 'subtract', '-1.1', '0'],
  ['12345678901234567890', 'add', '98765432109876543210', '111111111011111111100'],
  ['5', 'add', '', undefined],
] as const)('%s %s %s is %s, and feeds no other formula', (a, operation, b, result) => {
  const [entry] = calculateDashboardEntries(
    [entryOf({ a, b })],
    [
      { id: 'first', label: '', left: 'a', operation, right: 'b' },
      { id: 'second', label: '', left: 'first', operation, right: 'a' },
    ],
  );
  // `second` reads `first`, which isn't among the entry's own answers, so it gets no result.
  // `toEqual` ignores undefined keys, so the last row also passes when `first` is missing.
  expect(entry?.answers).toEqual({ a, b, first: result });
});

/**
 * 2023-02-30 doesn't exist, so its 99 must turn up in no period. The year 50 guards against being
 * read as 1950.
 */
const dated = [
  ['2024-02-29', '0.1'],
  ['2024-01-08', '10'],
  ['2024-01-07', '0.2'],
  ['2024-01-01', '0.1'],
  ['2024-01-01', '-1'],
  ['2023-12-31', '5'],
  ['2023-02-30', '99'],
  ['0050-01-01', '7'],
].map(([day = '', n = '']) => entryOf({ day, n }));

// 2024-01-01 is a Monday, so its week takes 0.1, -1 and 0.2 and comes to -0.7 from 3 entries,
// while the Sunday before belongs to the week of 2023-12-25.
test.each([
  [
    'day',
    '0050-01-01 7/1, 2023-12-31 5/1, 2024-01-01 -0.9/2, 2024-01-07 0.2/1, 2024-01-08 10/1, 2024-02-29 0.1/1',
  ],
  ['week', '0049-12-27 7/1, 2023-12-25 5/1, 2024-01-01 -0.7/3, 2024-01-08 10/1, 2024-02-26 0.1/1'],
  ['month', '0050-01-01 7/1, 2023-12-01 5/1, 2024-01-01 9.3/4, 2024-02-01 0.1/1'],
] as const)('a timeline by %s', (group, expected) => {
  const buckets = dashboardTimeline(dated, 'n', 'day', group);
  expect(buckets.map(({ date, raw, count }) => `${date} ${raw}/${count}`).join(', ')).toBe(
    expected,
  );
});

test('a chart holds the 20 newest values, oldest first, and always the zero line', () => {
  // Runs from 25 down to 1, so the values 25 to 6 stay and are drawn from 6 to 25.
  const days = Array.from({ length: 25 }, (_, at) => String(25 - at));
  const entries = days.map((n) => entryOf({ n, day: `2024-01-${n.padStart(2, '0')}` }));
  for (const dateField of [undefined, 'day']) {
    const { points } = dashboardChart(entries, 'n', dateField);
    expect(points.map(({ raw }) => raw)).toEqual(days.slice(0, 20).reverse());
  }
  // '0x10' is dropped, though `Number` would read it as 16. With -4 alone, zero lies at the top
  // margin, 10, and the point at 112 - 10 = 102. The slot is 300 wide, so x is 10 + 150.
  expect(dashboardChart(entriesOf(['-4', '0x10']), 'n')).toMatchObject({
    baseline: 10,
    barWidth: 34,
    points: [{ x: 160, y: 102 }],
  });
});

// Only the whole part is grouped, and a text with an exponent comes back as it is.
test.each([
  ['-1234567.50', 'en', '-1,234,567.50'],
  ['1234567.50', 'id-ID', '1.234.567,50'],
  ['123.45678', 'id', '123,45678'],
  ['1e+21', 'en', '1e+21'],
])('%s in %s reads %s', (value, locale, text) => {
  expect(formatDashboardNumber(value, locale)).toBe(text);
});

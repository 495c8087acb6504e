/*
 * Checks the calendar arithmetic on fixed dates at its edges: month lengths, year ends, midnight
 * and text that is no real day.
 */
import { expect, test } from 'vitest';
import { daysAhead, dayText, monthGrid, monthLater, shiftMonth } from './calendar';

// The week count is blanks plus days, rounded up to whole weeks: 0 + 28 fills 4, 1 + 29 needs 5
// and 6 + 31 needs 6.
test.each([
  ['2027-02-10', 0, 28, 4],
  ['2028-02-01', 1, 29, 5],
  ['2026-03-31', 6, 31, 6],
])('the month of %s has %i leading blanks, %i days and %i weeks', (day, blanks, days, weeks) => {
  const cells = monthGrid(day).flat();
  expect(cells.indexOf(`${day.slice(0, 8)}01`)).toBe(blanks);
  expect(cells.filter(Boolean)).toHaveLength(days);
  expect(cells).toHaveLength(weeks * 7);
});

test('stepping by months crosses years and never skips a short month', () => {
  expect(shiftMonth('2027-01-31', -1)).toBe('2026-12-01');
  expect(shiftMonth('2027-01-31', 1)).toBe('2027-02-01');
  expect(monthLater(new Date(2028, 0, 31))).toEqual(new Date(2028, 1, 29));
  // Ten minutes apart, but midnight lies between them, so it counts as one day.
  expect(daysAhead(new Date(2027, 0, 1, 0, 5), new Date(2026, 11, 31, 23, 55))).toBe(1);
});

test('a day is written in the language, or as given when it cannot be formatted', () => {
  expect(dayText('2026-03-02', 'id', { weekday: true, year: true })).toBe('Senin, 2 Maret 2026');
  // 30 February rolls over to 2 March, which no longer matches the text, so the text comes back
  // unchanged.
  expect(dayText('2026-02-30', 'en')).toBe('2026-02-30');
  expect(dayText('soon', 'en')).toBe('soon');
  expect(dayText('2026-03-02', 'not a locale')).toBe('2026-03-02');
});

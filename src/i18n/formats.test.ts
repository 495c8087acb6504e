/*
 * Checks the formatters in both languages, mostly through one table whose rows give a call and its
 * two expected texts. The remaining tests replace the time zone or the platform's Intl object,
 * which is undone after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  formatBytes,
  formatClock,
  formatDateTime,
  formatDay,
  formatDecimal,
  formatNumber,
} from './formats';
import { setLocale } from './locale';

/**
 * Months count from zero, so 7 is August.
 */
const evening = new Date(2026, 7, 5, 21, 5);

afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

/**
 * Takes a function because the text must be made after the switch. Indonesian stays set
 * afterwards, so a test that needs English sets it itself.
 */
function inBoth(text: () => string): string[] {
  return ['en', 'id'].map((locale) => {
    setLocale(locale);
    return text();
  });
}

// The unit is chosen before rounding, which the rows just below a limit pin down: 10,239 bytes are
// 9.999 KB and show as "10.0 KB", and 1,048,575 bytes show as "1024 KB", not "1.0 MB".
test.each<[what: string, text: () => string, en: string, id: string]>([
  ['midnight', () => formatClock(new Date(2026, 0, 1)), '00:00', '00:00'],
  ['an evening', () => formatClock(evening), '21:05', '21:05'],
  ['a day', () => formatDay(evening), 'August 5', '5 Agustus'],
  [
    'a day and time',
    () => formatDateTime(evening, { year: false }),
    'Aug 5, 21:05',
    '5 Agu, 21:05',
  ],
  [
    'a day of a year',
    () => formatDateTime(evening, { year: true }),
    'Aug 5, 2026, 21:05',
    '5 Agu 2026, 21:05',
  ],
  ['an invalid day', () => formatDay(new Date('soon')), '—', '—'],
  ['an invalid day and time', () => formatDateTime(new Date(1e300)), '—', '—'],
  ['an invalid clock time', () => formatClock(new Date(Number.NaN)), '—', '—'],
  ['a number', () => formatNumber(1234567.8912), '1,234,567.891', '1.234.567,891'],
  ['a decimal', () => formatDecimal(1234.5), '1234.5', '1234,5'],
  ['a decimal without digits', () => formatDecimal(2, 0), '2', '2'],
  ['1023 bytes', () => formatBytes(1023), '1023 B', '1023 B'],
  ['1 KB', () => formatBytes(1024), '1.0 KB', '1,0 KB'],
  ['just below 10 KB', () => formatBytes(10_239), '10.0 KB', '10,0 KB'],
  ['10 KB', () => formatBytes(10_240), '10 KB', '10 KB'],
  ['just below 1 MB', () => formatBytes(1_048_575), '1024 KB', '1024 KB'],
  ['1 MB', () => formatBytes(1_048_576), '1.0 MB', '1,0 MB'],
  ['just below 1 GB', () => formatBytes(1_073_741_823), '1024.0 MB', '1024,0 MB'],
  ['1.5 GB', () => formatBytes(1.5 * 1_073_741_824), '1.5 GB', '1,5 GB'],
])('%s', (_what, text, en, id) => {
  expect(inBoth(text)).toEqual([en, id]);
});

test('day and clock agree after the device has moved to another time zone', () => {
  setLocale('en');
  const time = new Date('2026-08-05T16:30:00Z');
  // 16:30 UTC is 23:30 in Jakarta but 01:30 the next day in Jayapura. Going back to Jakarta shows
  // that no formatter kept an earlier zone.
  const texts = ['Asia/Jakarta', 'Asia/Jayapura', 'Asia/Jakarta'].map((zone) => {
    vi.stubEnv('TZ', zone);
    return formatDateTime(time);
  });
  expect(texts).toEqual(['Aug 5, 23:30', 'Aug 6, 01:30', 'Aug 5, 23:30']);
});

test('a date whose local day is out of range shows as invalid', () => {
  vi.stubEnv('TZ', 'America/Lima');
  // This is the earliest time a Date can hold. Lima is behind UTC, so its local day is the one
  // before, which Date.UTC turns into NaN.
  expect(formatDay(new Date(-8.64e15))).toBe('—');
});

test('decimals survive a platform that cannot format numbers', () => {
  // Without a NumberFormat constructor the call throws, which leads to the fallback that swaps the
  // decimal point for Indonesian.
  vi.stubGlobal('Intl', {});
  expect(inBoth(() => formatDecimal(2.5))).toEqual(['2.5', '2,5']);
});

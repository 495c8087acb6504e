/** Calendar arithmetic for the date controls. A day is a "YYYY-MM-DD" text in local time. */
import { daysAgo } from '#/base/time';
import { formatDate } from '#/i18n/formats';

const pad = (value: number, digits: number) => String(value).padStart(digits, '0');

const dayOf = (date: Date) =>
  `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1, 2)}-${pad(date.getDate(), 2)}`;

const dateOf = (day: string) =>
  new Date(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, Number(day.slice(8, 10)));

const lengthOfMonth = (year: number, month: number) => new Date(year, month + 1, 0).getDate();

/** The first day of the month that is `months` away from the day's month. */
export function shiftMonth(day: string, months: number): string {
  const date = dateOf(day);
  return dayOf(new Date(date.getFullYear(), date.getMonth() + months, 1));
}

/** The weeks of the day's month, Monday first, with null before its first and after its last day. */
export function monthGrid(day: string): (string | null)[][] {
  const first = dateOf(shiftMonth(day, 0));
  const blanks = (first.getDay() + 6) % 7;
  const length = lengthOfMonth(first.getFullYear(), first.getMonth());
  return Array.from({ length: Math.ceil((blanks + length) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) => {
      const number = week * 7 + weekday - blanks + 1;
      return number < 1 || number > length ? null : `${day.slice(0, 8)}${pad(number, 2)}`;
    }),
  );
}

function format(day: string, locale: string, options: Intl.DateTimeFormatOptions) {
  const date = dateOf(day);
  if (dayOf(date) !== day) return undefined;
  try {
    return formatDate(date, options, locale);
  } catch {
    // The locale code is malformed; callers fall back to the day as it is written.
    return undefined;
  }
}

export function dayText(
  day: string,
  locale: string,
  { weekday, year }: { weekday?: boolean; year?: boolean } = { year: true },
): string {
  const text = format(day, locale, {
    ...(weekday && { weekday: 'long' }),
    day: 'numeric',
    month: weekday ? 'long' : 'short',
    ...(year && { year: 'numeric' }),
  });
  return text ?? day;
}

export const monthText = (day: string, locale: string): string =>
  format(day, locale, { month: 'long', year: 'numeric' }) ?? day.slice(0, 7);

/** Local midnight, `days` calendar days after `today`. */
export const dateAhead = (days: number, today = new Date()): Date =>
  new Date(today.getFullYear(), today.getMonth(), today.getDate() + days);

/** Calendar days from `today` to the date. */
export const daysAhead = (date: Date, today = new Date()): number => daysAgo(today, date);

/** The same day of the next month, or that month's last day when it is shorter. */
export function monthLater(date: Date): Date {
  const [year, month] = [date.getFullYear(), date.getMonth() + 1];
  return new Date(year, month, Math.min(date.getDate(), lengthOfMonth(year, month)));
}

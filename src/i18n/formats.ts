/**
 * Times, dates, numbers and sizes as the app's language writes them.
 * Clock times are always 24-hour, in every language.
 */

import { twoDigits } from '#/base/time';
import { getLocale } from './locale';

const DAY: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'long' };
const SHORT_DAY: Intl.DateTimeFormatOptions = {
  day: 'numeric',
  month: 'short',
};
const SHORT_DAY_WITH_YEAR: Intl.DateTimeFormatOptions = { ...SHORT_DAY, year: 'numeric' };

/**
 * Stands for a time that is no valid date. Other people's devices send some of the times shown, and
 * the platform's formatters throw on an invalid one, which would take the whole screen down.
 */
const INVALID = '—';
const isInvalid = (date: Date) => Number.isNaN(date.getTime());

/** Making a formatter is slow, and every row of a list shows a date. */
const dateFormats = new Map<string, Intl.DateTimeFormat>();

/**
 * The date's local day, in the given language. It is formatted as a UTC date, because a formatter
 * keeps the time zone in which it was made, and would show another day after the user has travelled.
 */
export function formatDate(
  date: Date,
  options: Intl.DateTimeFormatOptions,
  language: string = getLocale(),
): string {
  const day = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate());
  // West of Greenwich, the earliest valid date has a local day that is none.
  if (Number.isNaN(day)) return INVALID;
  const key = language + JSON.stringify(options);
  let dateFormat = dateFormats.get(key);
  if (!dateFormat) {
    dateFormat = new Intl.DateTimeFormat(language, { ...options, timeZone: 'UTC' });
    dateFormats.set(key, dateFormat);
  }
  return dateFormat.format(day);
}

export function formatClock(date: Date): string {
  if (isInvalid(date)) return INVALID;
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

export function formatDay(date: Date): string {
  return formatDate(date, DAY);
}

export function formatDateTime(date: Date, options?: { year?: boolean }): string {
  if (isInvalid(date)) return INVALID;
  const day = formatDate(date, options?.year ? SHORT_DAY_WITH_YEAR : SHORT_DAY);
  return `${day}, ${formatClock(date)}`;
}

/** Minutes and seconds, as 1:30 and 0:09. */
export const countdownText = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;

export function formatNumber(value: number): string {
  return new Intl.NumberFormat(getLocale()).format(value);
}

export function formatDecimal(value: number, fractionDigits = 1): string {
  const language = getLocale();
  try {
    return new Intl.NumberFormat(language, {
      minimumFractionDigits: fractionDigits,
      maximumFractionDigits: fractionDigits,
      useGrouping: false,
    }).format(value);
  } catch {
    const plain = value.toFixed(fractionDigits);
    return language === 'id' ? plain.replace('.', ',') : plain;
  }
}

const KB = 1024;
const MB = KB * 1024;
const GB = MB * 1024;

export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${formatDecimal(bytes / KB, bytes < 10 * KB ? 1 : 0)} KB`;
  if (bytes < GB) return `${formatDecimal(bytes / MB)} MB`;
  return `${formatDecimal(bytes / GB)} GB`;
}

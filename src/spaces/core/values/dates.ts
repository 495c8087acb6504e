/**
 * Calendar dates as "YYYY-MM-DD" texts, which sort in date order. The arithmetic runs in UTC, so
 * that it is the same in every time zone and across daylight saving changes.
 */
import { DAY_MS } from '#/base/time';

/** Both days are included. */
export interface YmdRange {
  from: string;
  to: string;
}

export type PeriodKind = 'day' | 'week' | 'month' | 'year' | 'custom';

export interface PeriodOptions {
  /** 0 is Sunday; the default is Monday. */
  weekStart?: number;
  custom?: Partial<YmdRange>;
}

const partsOf = (date: string) => date.split('-').map(Number) as [number, number, number];

function utcMidnight(date: string): number {
  const [year, month, day] = partsOf(date);
  return Date.UTC(year, month - 1, day);
}

const ymdAt = (utcMs: number) => new Date(utcMs).toISOString().slice(0, 10);

export function isYmd(value: unknown): value is string {
  if (typeof value !== 'string' || !/^(19|2\d)\d\d-\d\d-\d\d$/.test(value)) return false;
  return ymdAt(utcMidnight(value)) === value;
}

export const isHhmm = (value: unknown): value is string =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value);

/** The date on the device's own calendar. */
export function todayYmd(instant: Date | number = Date.now()): string {
  const local = new Date(instant);
  return ymdAt(Date.UTC(local.getFullYear(), local.getMonth(), local.getDate()));
}

/** That day and "HH:MM" in the device's time zone. */
export function localDateOf(date: string, time = '00:00'): Date {
  const [year, month, day] = partsOf(date);
  return new Date(year, month - 1, day, Number(time.slice(0, 2)), Number(time.slice(3)));
}

export const addDays = (date: string, days: number) => ymdAt(utcMidnight(date) + days * DAY_MS);

export const daysBetween = (from: string, to: string) =>
  Math.round((utcMidnight(to) - utcMidnight(from)) / DAY_MS);

/** 0 is Sunday. */
export const weekdayOf = (date: string) => new Date(utcMidnight(date)).getUTCDay();

export const inRange = (date: string, { from, to }: YmdRange) => from <= date && date <= to;

function weekOf(anchor: string, weekStart = 1): YmdRange {
  const first = Number.isInteger(weekStart) && weekStart >= 0 && weekStart <= 6 ? weekStart : 1;
  const from = addDays(anchor, -((weekdayOf(anchor) - first + 7) % 7));
  return { from, to: addDays(from, 6) };
}

function customRange(anchor: string, { from, to }: Partial<YmdRange> = {}): YmdRange {
  if (!isYmd(from) || !isYmd(to)) return { from: anchor, to: anchor };
  return from <= to ? { from, to } : { from: to, to: from };
}

const monthsFrom = (year: number, monthIndex: number, count: number): YmdRange => ({
  from: ymdAt(Date.UTC(year, monthIndex, 1)),
  to: ymdAt(Date.UTC(year, monthIndex + count, 0)),
});

/** The period `steps` before (negative) or after the one that contains the anchor. */
export function shiftPeriod(
  kind: PeriodKind,
  anchor: string,
  steps: number,
  options: PeriodOptions = {},
): YmdRange {
  const [year, month] = partsOf(anchor);
  const moved = ({ from, to }: YmdRange) => {
    const days = steps * (daysBetween(from, to) + 1);
    return { from: addDays(from, days), to: addDays(to, days) };
  };
  switch (kind) {
    case 'day':
      return moved({ from: anchor, to: anchor });
    case 'week':
      return moved(weekOf(anchor, options.weekStart));
    case 'month':
      return monthsFrom(year, month - 1 + steps, 1);
    case 'year':
      return monthsFrom(year + steps, 0, 12);
    case 'custom':
      return moved(customRange(anchor, options.custom));
  }
}

export const periodRange = (kind: PeriodKind, anchor: string, options?: PeriodOptions) =>
  shiftPeriod(kind, anchor, 0, options);

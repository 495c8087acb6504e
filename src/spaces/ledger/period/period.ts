/** The period that the overview, the list of transactions and the export cover. */
import {
  type PeriodKind,
  periodRange,
  shiftPeriod,
  type YmdRange,
} from '#/spaces/core/values/dates';
import { dayText, monthText } from '#/ui/fields/calendar';

export interface LedgerPeriod {
  kind: PeriodKind;
  /** A day within the period. */
  anchor: string;
  /**
   * Set by customPeriod. Periods of other kinds are built without it.
   */
  custom?: YmdRange;
}

export const periodOf = ({ kind, anchor, custom }: LedgerPeriod) =>
  periodRange(kind, anchor, { custom });

/**
 * The anchor is the first day, so it lies within the range as for the other kinds.
 */
export const customPeriod = (range: YmdRange): LedgerPeriod => ({
  kind: 'custom',
  anchor: range.from,
  custom: range,
});

export function setKind(period: LedgerPeriod, kind: PeriodKind, today: string): LedgerPeriod {
  // Takes over the dates shown so far, so the switch itself does not move the period.
  if (kind === 'custom') return customPeriod(periodOf(period));
  // Week, month and year keep the anchor: from March 2025 anchored on the 1st, week gives the week
  // of 1 March. Day, and leaving a custom range, go to today.
  return { kind, anchor: kind === 'day' || period.kind === 'custom' ? today : period.anchor };
}

export function stepPeriod(period: LedgerPeriod, steps: number): LedgerPeriod {
  const range = shiftPeriod(period.kind, period.anchor, steps, { custom: period.custom });
  // A shifted custom range is wrapped again, so that its anchor and dates move together.
  return period.kind === 'custom' ? customPeriod(range) : { kind: period.kind, anchor: range.from };
}

export function periodLabel(period: LedgerPeriod, lang: string): string {
  const { from, to } = periodOf(period);
  const year = from.slice(0, 4);
  if (period.kind === 'day') return dayText(from, lang, { weekday: true, year: true });
  if (period.kind === 'month') return monthText(from, lang);
  if (period.kind === 'year') return year;
  // Weeks and custom ranges end here. The first date shows its year only if the range ends in
  // another one: 2024-12-30 to 2025-01-05 does, 2025-03-03 to 2025-03-09 does not.
  return `${dayText(from, lang, { year: !to.startsWith(year) })} - ${dayText(to, lang)}`;
}

/**
 * The day and time that the user picks for a message. The day is held as a calendar date, not as
 * an offset from today, so that it stays the same day when midnight passes.
 */
import { scheduleProblem, scheduleProblemKey, timeOnDay } from '#/engine/schedule/scheduleRules';
import { formatClock, formatDateTime } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { dateAhead, daysAhead } from '#/ui/fields/calendar';
import type { WhenFieldsProps } from '#/ui/fields/WhenFields';

export const HOUR_MS = 3_600_000;

export interface SendTime {
  /** Local midnight. */
  day: Date;
  /** The text of the time field. */
  time: string;
}

export const sendTimeOf = (date: Date): SendTime => ({
  day: dateAhead(0, date),
  time: formatClock(date),
});

/** Undefined while the time field holds no valid time. */
export const dateOf = ({ day, time }: SendTime) => timeOnDay(day, 0, time);

export function whenFieldsProps(
  value: SendTime,
  onChange: (next: SendTime) => void,
): WhenFieldsProps {
  const today = new Date();
  return {
    days: daysAhead(value.day, today),
    time: value.time,
    onDays: (days) => onChange({ ...value, day: dateAhead(days, today) }),
    onTime: (time) => onChange({ ...value, time }),
  };
}

/** Why a message can't be scheduled for this date, if it can't. */
export function problemText(date: Date | undefined): string | undefined {
  const problem = scheduleProblem(date);
  return problem && t(scheduleProblemKey(problem));
}

export const whenText = (date: Date) =>
  formatDateTime(date, { year: date.getFullYear() !== new Date().getFullYear() });

/** Day and clock labels of rows: "Today", "Yesterday", else the day of the month. */
import { formatClock, formatDay } from '#/i18n/formats';
import { t } from '#/i18n/t';

const DAY_MS = 86_400_000;

const midnight = (date: Date) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

export const todayLabel = () => t('shared.time.today');

export function dayLabel(date: Date, now = new Date()): string {
  // Rounded, because a day in which the clocks change has 23 or 25 hours.
  const days = Math.round((midnight(now) - midnight(date)) / DAY_MS);
  if (days === 0) return todayLabel();
  return days === 1 ? t('shared.time.yesterday') : formatDay(date);
}

export const hhmm = formatClock;

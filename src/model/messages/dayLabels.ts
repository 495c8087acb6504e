/** Day and clock labels of rows: "Today", "Yesterday", else the day of the month. */
import { daysAgo } from '#/base/time';
import { formatClock, formatDay } from '#/i18n/formats';
import { t } from '#/i18n/t';

export const todayLabel = () => t('shared.time.today');

export function dayLabel(date: Date, now = new Date()): string {
  const days = daysAgo(date, now);
  if (days === 0) return todayLabel();
  return days === 1 ? t('shared.time.yesterday') : formatDay(date);
}

export const hhmm = formatClock;

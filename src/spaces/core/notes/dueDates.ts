/** A task's due date as a label and as the fields of the task sheet. */
import { formatDay } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { addDays, daysBetween, isHhmm, isYmd, localDateOf } from '#/spaces/core/values/dates';

const NEAR_DAYS = new Map([
  [-1, 'shared.space.ui.yesterday'],
  [0, 'shared.space.ui.today'],
  [1, 'shared.space.ui.tomorrow'],
]);

type Optional = string | null | undefined;

export function dueLabel(due: string, dueTime: Optional, today: string): string {
  const key = NEAR_DAYS.get(daysBetween(today, due));
  const day = key ? t(key) : formatDay(localDateOf(due));
  return dueTime ? `${day}, ${dueTime}` : day;
}

export const dueToFields = (due: Optional, dueTime: Optional, today: string) => ({
  days: isYmd(due) ? daysBetween(today, due) : 0,
  time: dueTime ?? '',
});

/** Null when the typed time is invalid. "7.30" is read as 07:30. */
export function dueFromFields(
  today: string,
  days: number,
  time: string,
): { due: string; dueTime: string | null } | null {
  const due = addDays(today, days);
  const typed = time.trim();
  if (!typed) return { due, dueTime: null };
  const dueTime = typed.replace(/^(\d\d?)[:.]/, (_, hour: string) => `${hour.padStart(2, '0')}:`);
  return isHhmm(dueTime) ? { due, dueTime } : null;
}

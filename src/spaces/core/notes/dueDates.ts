/** A task's due date as a label, and its time as it is typed. */
import { formatDay } from '#/i18n/formats';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { daysBetween, isHhmm, localDateOf } from '#/spaces/core/values/dates';

const NEAR_DAYS = new Map<number, TextKey>([
  [-1, 'shared.space.ui.yesterday'],
  [0, 'shared.space.ui.today'],
  [1, 'shared.space.ui.tomorrow'],
]);

export function dueLabel(due: string, dueTime: string | null | undefined, today: string): string {
  const key = NEAR_DAYS.get(daysBetween(today, due));
  const day = key ? t(key) : formatDay(localDateOf(due));
  return dueTime ? `${day}, ${dueTime}` : day;
}

/** Null when nothing is typed, undefined when it is no time. "7.30" is read as 07:30. */
export function readDueTime(typed: string): string | null | undefined {
  const text = typed.trim();
  if (!text) return null;
  const time = text.replace(/^(\d\d?)[:.]/, (_, hour: string) => `${hour.padStart(2, '0')}:`);
  return isHhmm(time) ? time : undefined;
}

/** The date that an entry counts under, and exact totals by day, week or month. */
import type { ModuleEntry } from '#/net/types';
import { todayYmd } from '#/spaces/core/values/dates';
import { compareText } from '#/spaces/core/values/order';
import type { DateGroup } from '#/spaces/modules/dashboards/types';
import { isModuleDate } from '#/spaces/modules/fields/moduleAnswers';
import { dashboardDecimalText } from './decimals';
import { dashboardValue, unitsOf } from './metrics';

export const dashboardDateGroups: readonly DateGroup[] = ['day', 'week', 'month'];
export const MAX_POINTS = 20;

export interface TimelineBucket {
  /** The first day of the period. */
  date: string;
  count: number;
  /** The exact total. */
  raw: string;
}

/** The answer to the date field, or without one the local date on which the entry arrived. */
export function dashboardEntryDate(entry: ModuleEntry, dateField?: string): string | undefined {
  if (dateField) {
    const answer = dashboardValue(entry, dateField);
    return isModuleDate(answer) ? answer : undefined;
  }
  const time = Date.parse(entry.createdAt);
  return Number.isNaN(time) ? undefined : todayYmd(time);
}

function bucketStart(date: string, group: DateGroup): string {
  if (group === 'day') return date;
  if (group === 'month') return `${date.slice(0, 8)}01`;
  // Not `addDays`, which reads the years below 100 as years of the twentieth century.
  const day = new Date(`${date}T00:00:00Z`);
  day.setUTCDate(day.getUTCDate() - ((day.getUTCDay() + 6) % 7));
  return day.toISOString().slice(0, 10);
}

/** The latest periods that have a value, oldest first. Weeks start on Monday. */
export function dashboardTimeline(
  entries: readonly ModuleEntry[],
  field: string | undefined,
  dateField: string | undefined,
  group: DateGroup,
): TimelineBucket[] {
  const buckets = new Map<string, { count: number; total: bigint }>();
  for (const entry of entries) {
    const date = dashboardEntryDate(entry, dateField);
    const units = unitsOf(entry, field);
    if (!date || units === undefined) continue;
    const start = bucketStart(date, group);
    const { count, total } = buckets.get(start) ?? { count: 0, total: 0n };
    buckets.set(start, { count: count + 1, total: total + units });
  }
  return [...buckets]
    .sort(([a], [b]) => compareText(a, b))
    .slice(-MAX_POINTS)
    .map(([date, { count, total }]) => ({ date, count, raw: dashboardDecimalText(total) }));
}

/** Narrows a dashboard's entries by period and by category. */
import type { DashboardBlock, ModuleEntry, ModuleField } from '#/net/types';
import { addDays, inRange, isYmd, todayYmd, type YmdRange } from '#/spaces/core/values/dates';
import { compareText } from '#/spaces/core/values/order';
import { fieldsOfKind, findField } from '#/spaces/modules/fields/moduleFields';
import { dashboardFieldDependencies } from './blocks';
import { dashboardValue } from './figures/metrics';
import { dashboardEntryDate } from './figures/timeline';
import type { AnswerPair, DashboardFilters, DashboardPeriod } from './types';

type Entries = readonly ModuleEntry[];
type Pairs = readonly AnswerPair[];

export const dashboardPeriods: readonly DashboardPeriod[] = [
  'today',
  'yesterday',
  'custom',
  '7d',
  '30d',
  'all',
];

export const emptyDashboardFilters: DashboardFilters = { period: 'all', categories: [] };

/** Undefined for a date range that holds no day. */
function daysOf({ period, range }: DashboardFilters, today: string): YmdRange | undefined {
  // Both ends belong to the range, so seven days reach only 6 back: for 2024-03-10 they are
  // 2024-03-04 to 2024-03-10.
  const daysBack = (first: number, last = 0) => ({
    from: addDays(today, -first),
    to: addDays(today, -last),
  });
  switch (period) {
    case 'today':
      return daysBack(0);
    case 'yesterday':
      return daysBack(1, 1);
    case '7d':
      return daysBack(6);
    case '30d':
      return daysBack(29);
    case 'custom':
      // An incomplete custom range gives undefined, and dashboardPeriodEntries then shows no
      // entries instead of all of them.
      return range && isYmd(range.from) && isYmd(range.to) ? range : undefined;
    case 'all':
      // Reached only with a date field, where even `all` needs a range, so that entries without a
      // valid date drop out.
      return { from: '0000-01-01', to: '9999-12-31' };
  }
}

/** With a date field, entries without a valid date drop out and the rest are sorted by it. */
export function dashboardPeriodEntries(
  entries: Entries,
  filters: DashboardFilters,
  dateField?: string,
  today = todayYmd(),
): Entries {
  // Hands back the same array, in the order it came.
  if (filters.period === 'all' && !dateField) return entries;
  const days = daysOf(filters, today);
  if (!days) return [];
  const dated = entries
    .map((entry) => ({ entry, date: dashboardEntryDate(entry, dateField) ?? '' }))
    .filter(({ date }) => inRange(date, days));
  // Newest first, as the metrics and charts expect. Entries of the same date keep their order, and
  // the sort works on the new array, so the caller's entries aren't touched.
  if (dateField) dated.sort((a, b) => compareText(b.date, a.date));
  return dated.map(({ entry }) => entry);
}

/**
 * An entry must match all pairs, each by the exact text of its answer.
 */
export const dashboardRelatedEntries = (entries: Entries, pairs: Pairs): Entries =>
  pairs.length === 0
    ? entries
    : entries.filter((entry) => pairs.every(([id, value]) => dashboardValue(entry, id) === value));

/**
 * Narrows by period first, then by category. `rest` passes the date field and today on, so their
 * defaults stay in one place.
 */
export const dashboardFilteredEntries: typeof dashboardPeriodEntries = (
  entries,
  filters,
  ...rest
) => dashboardRelatedEntries(dashboardPeriodEntries(entries, filters, ...rest), filters.categories);

export function changeDashboardPeriod(
  filters: DashboardFilters,
  period: DashboardPeriod,
): DashboardFilters {
  // A first switch to `custom` starts with today alone, which is a valid range. A range chosen
  // earlier is kept while other periods are shown and comes back with `custom`.
  if (period !== 'custom' || filters.range) return { ...filters, period };
  const today = todayYmd();
  return { ...filters, period, range: { from: today, to: today } };
}

/** The choice fields that some block uses, hidden blocks included. */
export function dashboardCategoryFields(
  blocks: readonly DashboardBlock[],
  fields: readonly ModuleField[],
): ModuleField[] {
  // Callers pass the hidden blocks too, so hiding a block doesn't take a category away from the
  // viewer.
  const used = dashboardFieldDependencies(blocks);
  return fieldsOfKind(fields, 'choice').filter(
    ({ id, options }) => options?.length && used.has(id),
  );
}

/**
 * A pair drops out when its field is no longer a category field or no longer offers that option.
 * Otherwise it would go on narrowing the entries with nothing to match.
 */
export const activeDashboardCategories = (pairs: Pairs, categoryFields: readonly ModuleField[]) =>
  pairs.filter(([id, option]) => findField(categoryFields, id)?.options?.includes(option));

/** The empty option removes the field's pair. */
export function setDashboardCategory(pairs: Pairs, [fieldId, option]: AnswerPair): Pairs {
  // Taking out the old pair first keeps one pair per field. Two options for the same field could
  // never both match.
  const others = pairs.filter(([id]) => id !== fieldId);
  return option ? [...others, [fieldId, option]] : others;
}

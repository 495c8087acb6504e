/** Where the points of a bar or line chart lie in its view box. */
import type { ModuleEntry } from '#/net/types';
import type { DateGroup } from '#/spaces/modules/dashboards/types';
import { approximate } from './decimals';
import { dashboardValue } from './metrics';
import { dashboardTimeline, MAX_POINTS, type TimelineBucket } from './timeline';

export const chartWidth = 320;
export const chartHeight = 112;
const MARGIN = 10;
const MAX_BAR_WIDTH = 34;

/** One entry, or with a date field the total of a period. `raw` is the exact text. */
type ChartValue = { id: string; value: number; raw: string } & (
  | { entry: ModuleEntry }
  | TimelineBucket
);

export type ChartPoint = ChartValue & { x: number; y: number };

export interface DashboardChart {
  /** The y of zero. */
  baseline: number;
  /** The width that each point has to itself. */
  slotWidth: number;
  barWidth: number;
  /** Oldest first. */
  points: ChartPoint[];
}

function latestValues(entries: readonly ModuleEntry[], field: string | undefined): ChartValue[] {
  const values: ChartValue[] = [];
  for (const entry of entries) {
    const raw = dashboardValue(entry, field) ?? '';
    const value = approximate(raw);
    if (Number.isFinite(value)) values.unshift({ id: entry.id, entry, value, raw });
    if (values.length === MAX_POINTS) break;
  }
  return values;
}

export function dashboardChart(
  entries: readonly ModuleEntry[],
  field: string | undefined,
  dateField?: string,
  dateGroup?: DateGroup,
): DashboardChart {
  const values = dateField
    ? dashboardTimeline(entries, field, dateField, dateGroup || 'day').map(
        (bucket): ChartValue => ({ ...bucket, id: bucket.date, value: Number(bucket.raw) }),
      )
    : latestValues(entries, field);
  const numbers = values.map(({ value }) => value);
  const min = Math.min(0, ...numbers);
  const span = Math.max(0, ...numbers) - min || 1;
  const yOf = (value: number) =>
    chartHeight - MARGIN - ((chartHeight - 2 * MARGIN) * (value - min)) / span;
  const slotWidth = (chartWidth - 2 * MARGIN) / Math.max(1, values.length);
  return {
    baseline: yOf(0),
    slotWidth,
    barWidth: Math.min(MAX_BAR_WIDTH, 0.7 * slotWidth),
    points: values.map((one, index) => ({
      ...one,
      x: MARGIN + slotWidth * (index + 0.5),
      y: yOf(one.value),
    })),
  };
}

/** What a dashboard shows, as CSV: a row for each metric, then a row for each counted entry. */
import type { SpaceModule } from '#/net/types';
import { csvCell } from '#/spaces/core/values/csvCell';
import { dashboardMetric } from '#/spaces/modules/dashboards/figures/metrics';
import { shownDashboard } from '#/spaces/modules/dashboards/shownDashboard';
import type {
  DashboardFilters,
  DashboardPeriod,
  ShownDashboard,
} from '#/spaces/modules/dashboards/types';
import { isAttached } from '#/spaces/modules/moduleParts';
import { answerCells, csvText, moduleCsvValue } from './csvText';

/**
 * Six columns shared by both kinds of row. `dashboardCsv` adds one for each field.
 */
const HEADER = 'record_type entry_id submitted_at metric_id metric_title metric_value'.split(' ');

const csvAllowed = (module: SpaceModule) => isAttached(module) && module.kind !== 'business_report';

export function dashboardCsvName(title: string, period: DashboardPeriod): string {
  // Cutting comes before the trimming of hyphens, so a cut that ends on one doesn't leave it in
  // the name. One hyphen at each end is enough to remove, because runs were collapsed before.
  const slug = title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .slice(0, 60)
    .replace(/^-|-$/g, '');
  return `dashboard-${slug || 'ruang'}-${period}.csv`;
}

/**
 * Every row must have as many cells as the header, so metric rows leave the field columns empty
 * and entry rows the three metric ones. The field id follows the label in the header, which keeps
 * fields with equal labels apart.
 */
export function dashboardCsv({ entries, fields, blocks }: ShownDashboard): string {
  const header = [...HEADER, ...fields.map(({ id, label }) => csvCell(`${label} [${id}]`))];
  const metricRows = blocks
    .filter(({ kind }) => kind === 'metric')
    .map((block) => [
      ...['metric', '', '', csvCell(block.id), csvCell(block.title)],
      moduleCsvValue(String(dashboardMetric(entries, block) ?? ''), true),
      ...fields.map(() => ''),
    ]);
  const entryRows = entries.map((entry) => [
    ...['entry', csvCell(entry.id), csvCell(entry.createdAt), '', '', ''],
    ...answerCells(entry, fields),
  ]);
  return csvText([header, ...metricRows, ...entryRows]);
}

/** Undefined when the freshly read module would give another file than the one on screen. */
export function verifiedDashboardCsv(
  held: SpaceModule,
  fresh: SpaceModule,
  shown: ShownDashboard & { filters: DashboardFilters },
): string | undefined {
  if (fresh.id !== held.id || fresh.role !== held.role || !csvAllowed(fresh)) return undefined;
  const current = shownDashboard(fresh, shown.filters);
  // A filter that no longer fits the fresh module is missing from the result, and the file would
  // then cover more than the user chose.
  const hasLostFilter = current.filters.categories.length < shown.filters.categories.length;
  if (current.blocks.length === 0 || hasLostFilter) return undefined;
  const csv = dashboardCsv(current);
  // Comparing the finished texts catches any difference that reaches the file, and ignores the
  // rest, such as a new entry that the filters exclude.
  return csv === dashboardCsv(shown) ? csv : undefined;
}

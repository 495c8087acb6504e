/*
 * Checks how the work behind a dashboard grows with its entries, by running it over 5,000 and over
 * 500 of them. `dashboardOver` builds the module once, untimed, and returns the work that
 * `ratioOf` repeats: filter the entries, then compute the figures of every block. Ten times the
 * entries may cost at most twenty times the CPU time.
 */
import { dashboardChart } from '#/spaces/modules/dashboards/figures/chartGeometry';
import { dashboardMetric } from '#/spaces/modules/dashboards/figures/metrics';
import { emptyDashboardFilters } from '#/spaces/modules/dashboards/filters';
import { shownDashboard } from '#/spaces/modules/dashboards/shownDashboard';
import { dashboardVisual } from '#/spaces/modules/dashboards/visuals/dashboardVisual';
import { EVERY_BLOCK, entryOf, moduleOf, OUTLET_FIELDS, outletAnswers } from '#test/moduleSeed';
import { type Bench, ratioOf } from './measure';

const ROUNDS = 9;

/** Filters, formulas and one block of every kind. What is rendered afterwards has a fixed size. */
function dashboardOver(count: number) {
  const module = moduleOf({
    fields: OUTLET_FIELDS,
    dashboardLayout: EVERY_BLOCK,
    entries: Array.from({ length: count }, (_, n) => entryOf(outletAnswers(n), { id: `e${n}` })),
  });
  return async () => {
    const { entries, fields, blocks } = shownDashboard(module, emptyDashboardFilters);
    // The empty filters must keep every entry, or the figures would cover fewer than `count`.
    if (entries.length !== count) throw new Error('entries were filtered out');
    return blocks.map((block) => {
      if (block.kind === 'metric') return dashboardMetric(entries, block);
      if (block.field) return dashboardChart(entries, block.field, 'day', 'week');
      return dashboardVisual({ entries, fields, block, locale: 'en' });
    });
  };
}

export const benches: Bench[] = [
  {
    name: 'a dashboard over 5,000 entries, against 500',
    limit: 20,
    ratio: () => ratioOf(dashboardOver(5000), dashboardOver(500), ROUNDS),
  },
];

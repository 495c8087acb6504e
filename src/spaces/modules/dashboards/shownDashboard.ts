/** Works out what a dashboard shows from a module, a layout and the viewer's filters. */
import { useMemo } from 'react';
import type { DashboardLayout, ModuleField, SpaceModule } from '#/net/types';
import { todayYmd } from '#/spaces/core/values/dates';
import { entriesOf, fieldsOf, NONE } from '#/spaces/modules/moduleParts';
import { calculateDashboardEntries, dashboardCalculationFields } from './figures/calculations';
import { dashboardEntryDate } from './figures/timeline';
import {
  activeDashboardCategories,
  dashboardCategoryFields,
  dashboardFilteredEntries,
} from './filters';
import { dashboardBlocksWithLayout, dashboardVisibleBlocks } from './layout';
import type { DashboardFilters, ShownDashboard } from './types';

type Layout = DashboardLayout | undefined;

export interface DashboardData extends ShownDashboard {
  layout: Layout;
  /** Hidden ones included. */
  hasBlocks: boolean;
  categoryFields: readonly ModuleField[];
  /** Without the categories that no longer apply. */
  filters: DashboardFilters;
  /** Entries of the module that have no valid answer to the date field. */
  undated: number;
}

/**
 * Covers what follows from the blocks and filters without reading entries, so it can run again on
 * each change of the layout.
 */
function arrange(module: SpaceModule, layout: Layout, wanted: DashboardFilters) {
  const allBlocks = dashboardBlocksWithLayout(module.dashboard, layout);
  const categoryFields = dashboardCategoryFields(allBlocks, fieldsOf(module));
  // When nothing drops out, `filters` below stays the very object that came in. useShownDashboard
  // compares it by identity, and a fresh copy would make it count again after each edit of the
  // layout.
  const categories = activeDashboardCategories(wanted.categories, categoryFields);
  return {
    layout,
    categoryFields,
    hasBlocks: allBlocks.length > 0,
    blocks: dashboardVisibleBlocks(allBlocks, layout),
    filters: categories.length === wanted.categories.length ? wanted : { ...wanted, categories },
  };
}

/**
 * Takes the formulas instead of the layout, so that the memo in useShownDashboard can depend on
 * them alone.
 */
const allFields = (module: SpaceModule, calculations: DashboardLayout['calculations']) => [
  ...fieldsOf(module),
  ...dashboardCalculationFields(calculations ?? NONE),
];

/**
 * Filters first and then works out the formulas, so only the remaining entries are calculated.
 * `undated` looks at all entries whatever the filters are, and is 0 without a date field.
 */
function count(module: SpaceModule, layout: Layout, filters: DashboardFilters, today: string) {
  const calculations = layout?.calculations ?? NONE;
  const dateField = layout?.dateField;
  const all = entriesOf(module);
  const filtered = dashboardFilteredEntries(all, filters, dateField, today);
  return {
    entries: calculateDashboardEntries(filtered, calculations),
    undated: dateField ? all.filter((entry) => !dashboardEntryDate(entry, dateField)).length : 0,
  };
}

/**
 * Uses the stored layout and works without React; the hook below takes the same steps for any
 * layout. Both count with the filters that `arrange` returns, because a category that no longer
 * applies would still narrow the entries.
 */
export function shownDashboard(module: SpaceModule, filters: DashboardFilters): DashboardData {
  const layout = module.dashboardLayout;
  const arranged = arrange(module, layout, filters);
  const counted = count(module, layout, arranged.filters, todayYmd());
  return { ...arranged, ...counted, fields: allFields(module, layout?.calculations) };
}

/** Goes through the entries again only when the result can differ: not for a moved block or room. */
export function useShownDashboard(
  module: SpaceModule,
  layout: Layout,
  wanted: DashboardFilters,
): DashboardData {
  const arranged = useMemo(() => arrange(module, layout, wanted), [module, layout, wanted]);
  const { filters } = arranged;
  const { calculations, dateField } = layout ?? {};
  // A plain text, so the memo below holds through the day and counts anew at the first render
  // after midnight.
  const today = todayYmd();
  // Compares the formulas by content and without their names. Renaming one gives the same text, so
  // the entries aren't gone through again; changing a side or the operation gives another.
  const formulas = JSON.stringify(calculations?.map(({ label: _label, ...formula }) => formula));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a formula's name changes no result.
  const counted = useMemo(
    () => count(module, { calculations, dateField }, filters, today),
    [module, formulas, dateField, filters, today],
  );
  // Depends on the formulas themselves and not on the text above, because the fields carry the
  // names and must follow a renaming.
  const fields = useMemo(() => allFields(module, calculations), [module, calculations]);
  // Keeps the same object while its three parts are unchanged, so what depends on it needn't be
  // worked out again.
  return useMemo(() => ({ ...arranged, ...counted, fields }), [arranged, counted, fields]);
}

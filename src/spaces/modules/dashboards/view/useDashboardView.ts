/** What both views of a dashboard need: the shown data, its export, and filtering by a picked value. */
import type { DashboardLayout, SpaceModule, SpaceModulesApi } from '#/net/types';
import { dashboardCsvName, verifiedDashboardCsv } from '#/spaces/modules/csv/dashboardCsv';
import { useModuleCsv } from '#/spaces/modules/csv/useModuleCsv';
import { setDashboardCategory } from '#/spaces/modules/dashboards/filters';
import { useShownDashboard } from '#/spaces/modules/dashboards/shownDashboard';
import type { AnswerPair, DashboardFilters } from '#/spaces/modules/dashboards/types';

export interface DashboardViewProps {
  module: SpaceModule;
  /** The caller owns the filters, so that they outlive a reload of the module. */
  filters: DashboardFilters;
  setFilters(filters: DashboardFilters): void;
  readModule: SpaceModulesApi['get'];
}

/** `preview` is the layout that the owner is editing. */
export function useDashboardView(props: DashboardViewProps, preview?: DashboardLayout) {
  const { module, setFilters, readModule } = props;
  const data = useShownDashboard(module, preview ?? module.dashboardLayout, props.filters);
  const { filters } = data;
  const csv = useModuleCsv({
    module,
    readModule,
    build: (fresh) => verifiedDashboardCsv(module, fresh, data),
    fileName: dashboardCsvName(module.title, filters.period),
    extra: data,
  });
  const applyFilters = (pairs: readonly AnswerPair[]) =>
    setFilters({ ...filters, categories: pairs.reduce(setDashboardCategory, filters.categories) });
  return { data, csv, applyFilters };
}

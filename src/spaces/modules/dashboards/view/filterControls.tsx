/** The controls that narrow a dashboard: the period, and one picker for each category. */
import { useT } from '#/i18n/t';
import { DateField } from '#/spaces/kit/DateField';
import { useOpenPicker } from '#/spaces/modules/controls/useOpenPicker';
import { changeDashboardPeriod, setDashboardCategory } from '#/spaces/modules/dashboards/filters';
import type { DashboardData } from '#/spaces/modules/dashboards/shownDashboard';
import type { DashboardFilters, DashboardPeriod } from '#/spaces/modules/dashboards/types';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { PickRow } from '#/ui/fields/PickRow';

export interface FilterProps {
  data: DashboardData;
  setFilters(filters: DashboardFilters): void;
}

export function PeriodChooser(props: FilterProps & { periods: readonly DashboardPeriod[] }) {
  const { periods, setFilters } = props;
  const { filters } = props.data;
  const { range } = filters;
  const t = useT();
  const { picker, closePicker } = useOpenPicker();
  function choose(period: DashboardPeriod) {
    closePicker();
    setFilters(changeDashboardPeriod(filters, period));
  }
  return (
    <>
      <ChipRow role="radiogroup" label={t('shared.modules.period')}>
        {periods.map((period) => (
          <Chip
            key={period}
            role="radio"
            label={t(`shared.modules.period.${period}`)}
            on={period === filters.period}
            onPress={() => choose(period)}
          />
        ))}
      </ChipRow>
      {filters.period === 'custom' && range && (
        <>
          <DateField
            label={t('shared.modules.periodFrom')}
            value={range.from}
            max={range.to}
            onChange={(from) => setFilters({ ...filters, range: { ...range, from } })}
            {...picker('from')}
          />
          <DateField
            label={t('shared.modules.periodTo')}
            value={range.to}
            min={range.from}
            onChange={(to) => setFilters({ ...filters, range: { ...range, to } })}
            {...picker('to')}
          />
        </>
      )}
    </>
  );
}

export function CategoryPickers({ data: { filters, categoryFields }, setFilters }: FilterProps) {
  const t = useT();
  const { picker } = useOpenPicker();
  const all = { value: '', label: t('shared.modules.filterAllCategories') };
  return categoryFields.map(({ id, label, options = [] }) => (
    <PickRow
      key={id}
      label={label}
      options={[all, ...options.map((value) => ({ value, label: value }))]}
      value={filters.categories.find(([fieldId]) => fieldId === id)?.[1] ?? ''}
      onPick={(option) =>
        setFilters({
          ...filters,
          categories: setDashboardCategory(filters.categories, [id, option]),
        })
      }
      {...picker(id)}
    />
  ));
}

/** The controls that narrow a dashboard: the period, and one picker for each category. */
import { useT } from '#/i18n/t';
import type { YmdRange } from '#/spaces/core/values/dates';
import { DateField } from '#/spaces/kit/DateField';
import { changeDashboardPeriod, setDashboardCategory } from '#/spaces/modules/dashboards/filters';
import type { DashboardData } from '#/spaces/modules/dashboards/shownDashboard';
import type { DashboardFilters, DashboardPeriod } from '#/spaces/modules/dashboards/types';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { PickRow } from '#/ui/fields/PickRow';
import { Stack } from '#/ui/layout/stacks';
import { useOpenPicker } from '#/ui/state/useOpenPicker';

/**
 * `setFilters` takes the complete filters, not a patch. Each control therefore builds its result
 * from `data.filters`, or the other choices would be lost.
 */
export interface FilterProps {
  data: DashboardData;
  setFilters(filters: DashboardFilters): void;
}

/**
 * Holds no state of its own: the chip that is on follows from `filters.period`, and a press hands
 * new filters to the caller. The date fields need both the custom period and a range, so a custom
 * period without a range shows just the chips.
 */
export function PeriodChooser(props: FilterProps & { periods: readonly DashboardPeriod[] }) {
  const { periods, setFilters } = props;
  const { filters } = props.data;
  const t = useT();
  return (
    <>
      <ChipRow role="radiogroup" label={t('shared.modules.period')}>
        {periods.map((period) => (
          <Chip
            key={period}
            role="radio"
            label={t(`shared.modules.period.${period}`)}
            on={period === filters.period}
            onPress={() => setFilters(changeDashboardPeriod(filters, period))}
          />
        ))}
      </ChipRow>
      {filters.period === 'custom' && filters.range && (
        <RangeFields
          range={filters.range}
          onChange={(range) => setFilters({ ...filters, range })}
        />
      )}
    </>
  );
}

/**
 * Each date is passed to the other field as its limit: `to` is the maximum of the first and `from`
 * the minimum of the second, which keeps the range in order. A change replaces one end and copies
 * the other. One `useOpenPicker` serves both fields, told apart by their keys.
 */
function RangeFields({ range, onChange }: { range: YmdRange; onChange(range: YmdRange): void }) {
  const t = useT();
  const picker = useOpenPicker();
  return (
    <Stack gap="sm">
      <DateField
        label={t('shared.modules.periodFrom')}
        value={range.from}
        max={range.to}
        onChange={(from) => onChange({ ...range, from })}
        {...picker('from')}
      />
      <DateField
        label={t('shared.modules.periodTo')}
        value={range.to}
        min={range.from}
        onChange={(to) => onChange({ ...range, to })}
        {...picker('to')}
      />
    </Stack>
  );
}

/**
 * Draws one row for each category field, with its options offered as both value and label. A field
 * that has no pair in `filters.categories` shows the choice for all categories.
 */
export function CategoryPickers({ data: { filters, categoryFields }, setFilters }: FilterProps) {
  const t = useT();
  const picker = useOpenPicker();
  // The empty value has to match the `?? ''` fallback below, so that an unfiltered field shows
  // this option as picked. Picking it passes an empty answer to `setDashboardCategory`.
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

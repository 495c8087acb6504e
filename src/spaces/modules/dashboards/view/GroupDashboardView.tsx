/** The compact dashboard that a group sees: the first metric on top, the others as tiles. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { CsvButton } from '#/spaces/modules/csv/CsvButton';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { space } from '#/ui/theme/tokens';
import { BlockCard } from './BlockCard';
import { DashboardNotes } from './DashboardNotes';
import { CategoryPickers, type FilterProps, PeriodChooser } from './filterControls';
import { type DashboardViewProps, useDashboardView } from './useDashboardView';

/**
 * Leaves out the periods of 7 and 30 days, which DashboardPeriod also allows.
 */
const PERIODS = ['today', 'yesterday', 'custom', 'all'] as const;

/**
 * The filters are held by the caller. A change goes up through setFilters and comes back in the
 * props, from which useDashboardView works out the data anew.
 */
export function GroupDashboardView(props: DashboardViewProps) {
  const t = useT();
  const { data, csv, applyFilters } = useDashboardView(props);
  if (!data.hasBlocks) return <Muted>{t('shared.modules.dashboardEmpty')}</Muted>;
  // Keeps the display order, so the first visible metric is the one that gets featured.
  const metrics = data.blocks.filter(({ kind }) => kind === 'metric');
  // A set keeps the order of insertion and drops a block that is added twice, so a chart followed
  // by metrics m1 and m2 becomes m1, chart, m2. This works by identity: both lists must hold the
  // same objects. Without a metric the order stays as it is.
  const blocks = new Set([...metrics.slice(0, 1), ...data.blocks]);
  // The leading metric fills a row, so four metrics leave three tiles, which share one row as
  // thirds. Three metrics leave two, as halves. Below, indexOf gives 0 for the leading metric and
  // -1 for other kinds, and both take the whole width.
  const tile = metrics.length === 4 ? styles.third : styles.half;
  return (
    <>
      <Filters data={data} setFilters={props.setFilters} />
      <DashboardNotes data={data} />
      <View style={styles.blocks}>
        {[...blocks].map((block) => (
          <BlockCard
            key={block.id}
            {...{ block, data, applyFilters }}
            isFeatured={block === metrics[0]}
            style={metrics.indexOf(block) > 0 ? tile : styles.whole}
          />
        ))}
      </View>
      <ErrorText>{csv.error}</ErrorText>
      {blocks.size > 0 && (
        <CsvButton csv={csv} label={t('shared.modules.csvExport')} disabled={false} />
      )}
    </>
  );
}

/**
 * The category pickers are folded away to save room. Resetting here clears only the categories and
 * keeps the period, whose chooser stays in view.
 */
function Filters(props: FilterProps) {
  const { filters, categoryFields } = props.data;
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  // Each field has at most one chosen answer, so this is also the number of filtered fields. The
  // chip shows it even while the pickers are closed, and shows nothing for zero.
  const count = filters.categories.length;
  return (
    <Stack gap="xs">
      <PeriodChooser {...props} periods={PERIODS} />
      {categoryFields.length > 0 && (
        <ChipRow>
          <Chip
            icon="filter"
            endIcon={isOpen ? 'chevronUp' : 'chevronDown'}
            label={t('shared.modules.dashboardMoreFilters')}
            count={count > 0 ? formatNumber(count) : undefined}
            on={isOpen}
            onPress={() => setOpen(!isOpen)}
          />
        </ChipRow>
      )}
      {isOpen && <CategoryPickers {...props} />}
      {isOpen && count > 0 && (
        <TextButton
          label={t('shared.modules.filterReset')}
          onPress={() => props.setFilters({ ...filters, categories: [] })}
        />
      )}
    </Stack>
  );
}

/**
 * The least widths leave room for the gaps: two halves take 92% and three thirds 90% of a row.
 */
const styles = StyleSheet.create({
  blocks: { flexDirection: 'row', flexWrap: 'wrap', gap: space.sm },
  whole: { width: '100%' },
  // A tile with a long figure grows and takes a row of its own, so that no number is broken.
  half: { flexGrow: 1, minWidth: '46%', maxWidth: '100%' },
  third: { flexGrow: 1, minWidth: '30%', maxWidth: '100%' },
});

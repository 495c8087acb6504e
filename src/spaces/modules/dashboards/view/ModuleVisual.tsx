/** A donut, pie, stacked chart, heatmap, map or floor plan, with its values and their entries. */
import { useMemo } from 'react';
import { isolate } from '#/i18n/isolate';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { DashboardBlock } from '#/net/types';
import {
  activeDashboardCategories,
  dashboardRelatedEntries,
} from '#/spaces/modules/dashboards/filters';
import type { DashboardData } from '#/spaces/modules/dashboards/shownDashboard';
import type { AnswerPair } from '#/spaces/modules/dashboards/types';
import { themedFill } from '#/spaces/modules/dashboards/visuals/colors';
import { dashboardVisual } from '#/spaces/modules/dashboards/visuals/dashboardVisual';
import type { VisualValue } from '#/spaces/modules/dashboards/visuals/types';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { useTheme } from '#/ui/theme/theme';
import { EntrySummaries } from './entryViews';
import { GridKey } from './GridKey';
import { usePicking, ValueList } from './ValueList';
import { VisualDrawing } from './VisualDrawing';

/**
 * What a card of any kind needs. BlockCard adds its own looks to it.
 */
export interface BlockProps {
  block: DashboardBlock;
  data: DashboardData;
  /**
   * Takes the answers behind a picked value. PickedEntries calls it only with at least one pair.
   */
  applyFilters(pairs: readonly AnswerPair[]): void;
}

/**
 * The drawing and the list share one choice, so a press on a shape and a press on its row do the
 * same. The picked value then opens a card with its entries below the list.
 */
export function ModuleVisual(props: BlockProps) {
  const { block, data } = props;
  const { entries, fields } = data;
  const t = useT();
  const locale = useLocale();
  const { c } = useTheme();
  // Only a floor plan is drawn again while the owner drags a room.
  const rooms = block.kind === 'floor' ? data.layout?.rooms : undefined;
  // Entries and fields are compared by identity, so they must stay the same objects between
  // renders for the result to be reused.
  const visual = useMemo(
    () => dashboardVisual({ entries, fields, block, locale, rooms }),
    [entries, fields, block, locale, rooms],
  );
  // Runs before the early return, as hooks must, and so has to accept a visual that is missing.
  const picking = usePicking(visual?.values ?? []);

  // A block with a weight field has its own wording for the entries that were left out.
  const skippedKey = block.weightField
    ? 'shared.modules.weightSkipped'
    : 'shared.modules.dashboardSkipped';
  // Empty both when nothing was skipped and when there is no visual, so the text also serves as
  // the test for showing the note.
  const skipped = visual?.skipped ? t(skippedKey, { count: visual.skipped }) : '';
  // With no value to draw, the note about skipped entries comes before the general one. If 3
  // entries were skipped and none remained, the reader learns of the 3 and not just that the
  // dashboard is empty.
  if (!visual?.values.length) return <Muted>{skipped || t('shared.modules.dashboardEmpty')}</Muted>;

  const { values, axes, attribution } = visual;
  const picked = values.find(({ id }) => id === picking.picked);
  // Built once and placed either inside GridKey or bare. Only visuals with axes need the key, and
  // their value list starts closed.
  const drawing = <VisualDrawing visual={visual} {...picking} />;
  return (
    <>
      {axes ? (
        <GridKey axes={axes} isHeatmap={block.kind === 'heatmap'}>
          {drawing}
        </GridKey>
      ) : (
        drawing
      )}
      {!!attribution && <Muted size="caption">{attribution}</Muted>}
      {!!skipped && <Muted>{skipped}</Muted>}
      <ValueList
        title={t('shared.modules.dashboardDetails')}
        values={values.map((value) => ({ ...value, color: themedFill(value.color, c) }))}
        startsOpen={!axes}
        {...picking}
      />
      {picked && <PickedEntries {...props} value={picked} />}
    </>
  );
}

/**
 * Looks only among the entries that already pass the filters. The filter button appears only if
 * the value's conditions yield at least one pair for the category fields.
 */
function PickedEntries({ value, data, applyFilters }: BlockProps & { value: VisualValue }) {
  const t = useT();
  // The heading counts these entries, not the figure that the value list shows.
  const entries = dashboardRelatedEntries(data.entries, value.where);
  const pairs = activeDashboardCategories(value.where, data.categoryFields);
  return (
    <Card>
      <AppText weight="600" aria-live="polite">
        {`${t('shared.modules.layoutDetail', { count: entries.length })} · ${isolate(value.label)}`}
      </AppText>
      {pairs.length > 0 && (
        <Button
          size="sm"
          variant="secondary"
          icon="filter"
          label={t('shared.modules.filterApply')}
          onPress={() => applyFilters(pairs)}
        />
      )}
      <EntrySummaries entries={entries} fields={data.fields} />
    </Card>
  );
}

/** The dashboard in a module's own screen: every filter, and for the owner the layout editor. */
import { useT } from '#/i18n/t';
import type { DashboardLayout } from '#/net/types';
import { CsvButton } from '#/spaces/modules/csv/CsvButton';
import { editableLayout } from '#/spaces/modules/dashboards/editor/layoutEdits';
import { SpaceDashboardEditor } from '#/spaces/modules/dashboards/editor/SpaceDashboardEditor';
import { dashboardPeriods, emptyDashboardFilters } from '#/spaces/modules/dashboards/filters';
import { fieldLabel } from '#/spaces/modules/fields/moduleFields';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Label, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Row, Stack } from '#/ui/layout/stacks';
import { BlockCard } from './BlockCard';
import { DashboardNotes } from './DashboardNotes';
import { CategoryPickers, type FilterProps, PeriodChooser } from './filterControls';
import { type DashboardViewProps, useDashboardView } from './useDashboardView';

/**
 * Extends DashboardViewProps so that the whole props can go to useDashboardView.
 */
export interface SpaceModuleDashboardProps extends DashboardViewProps {
  /**
   * Disables the CSV button, and is handed on to the editor.
   */
  busy: boolean;
  /** The layout that the owner is editing. The caller holds it, like the filters. */
  editedLayout: DashboardLayout | undefined;
  /**
   * Passing undefined closes the editor and drops the edits.
   */
  setEditedLayout(layout: DashboardLayout | undefined): void;
  /** Also closes the editor when the layout has been stored. */
  onSave(layout: DashboardLayout): void;
}

/**
 * The edit button turns the module into an editable layout and hands it to the caller. It comes
 * back as editedLayout, is shown as a preview in the same cards as the stored one, and is replaced
 * on each change in the editor. Nothing is stored here: only onSave passes the layout on for that.
 */
export function SpaceModuleDashboard(props: SpaceModuleDashboardProps) {
  const { module, busy, setFilters, editedLayout, setEditedLayout, onSave } = props;
  const t = useT();
  const isOwner = module.role === 'owner';
  // For anyone but the owner an edited layout is ignored, so neither the editor nor the preview
  // shows, even if the caller still holds one.
  const preview = isOwner ? editedLayout : undefined;
  // Without a preview the second argument is undefined. The CSV button is shown only in that case,
  // though an error from an export stays visible during editing.
  const { data, csv, applyFilters } = useDashboardView(props, preview);
  // These two differ when all blocks are hidden: hasBlocks is then true and the list empty. The
  // filters stay, DashboardNotes explains the gap, and the hint for a dashboard without blocks is
  // left out.
  const { blocks, hasBlocks, fields } = data;
  // Missing when there is no layout or no date field is set, and the line that names the source of
  // the dates is then omitted.
  const dateField = data.layout?.dateField;
  return (
    <Stack>
      {preview ? (
        <>
          <SpaceDashboardEditor
            {...{ module, busy, onSave }}
            layout={preview}
            onChange={setEditedLayout}
            onClose={() => setEditedLayout(undefined)}
          />
          <Notice icon="eye">{t('shared.modules.layoutPreview')}</Notice>
        </>
      ) : (
        <ButtonRow>
          {blocks.length > 0 && (
            <CsvButton csv={csv} label={t('shared.modules.csvExport')} disabled={busy} />
          )}
          {isOwner && (
            <Button
              size="sm"
              variant="secondary"
              icon="edit"
              label={t('shared.modules.layoutEdit')}
              onPress={() => setEditedLayout(editableLayout(module))}
            />
          )}
        </ButtonRow>
      )}
      <ErrorText>{csv.error}</ErrorText>
      {hasBlocks && <Filters data={data} setFilters={setFilters} />}
      {!!dateField && (
        <Muted>{t('shared.modules.datedSource', { field: fieldLabel(fields, dateField) })}</Muted>
      )}
      <DashboardNotes data={data} />
      {!hasBlocks && !preview && <Muted>{t('shared.modules.builderEmpty')}</Muted>}
      {blocks.map((block) => (
        <BlockCard key={block.id} {...{ block, data, applyFilters }} />
      ))}
    </Stack>
  );
}

/**
 * Here the pickers are always open. The line with the number of results appears once a period
 * other than "all" or a category is chosen. Its reset hands over the empty filters as a whole, so
 * unlike the one in GroupDashboardView it doesn't keep the chosen period.
 */
function Filters(props: FilterProps) {
  // These entries have already passed the filters, so their number is the number of results.
  const { filters, entries } = props.data;
  const t = useT();
  return (
    <>
      <Stack gap="xs">
        <Label>{t('shared.modules.period')}</Label>
        <PeriodChooser {...props} periods={dashboardPeriods} />
      </Stack>
      <CategoryPickers {...props} />
      {(filters.period !== 'all' || filters.categories.length > 0) && (
        <Row wrap>
          <Muted aria-live="polite">
            {t('shared.modules.filterResults', { count: entries.length })}
          </Muted>
          <TextButton
            label={t('shared.modules.filterReset')}
            onPress={() => props.setFilters(emptyDashboardFilters)}
          />
        </Row>
      )}
    </>
  );
}

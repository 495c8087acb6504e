/** The owner's editor of a dashboard. The caller holds the edited layout and shows it as a preview. */
import { useMemo } from 'react';
import { useT } from '#/i18n/t';
import type { DashboardBlock, DashboardLayout, SpaceModule } from '#/net/types';
import { MAX_BLOCKS } from '#/spaces/modules/dashboards/blocks';
import {
  dashboardCalculationFields,
  validDashboardCalculation,
} from '#/spaces/modules/dashboards/figures/calculations';
import {
  dashboardBlockSettings,
  dashboardBlocksWithLayout,
  moveDashboardBlock,
  replaceDashboardRoom,
} from '#/spaces/modules/dashboards/layout';
import { floorVisual } from '#/spaces/modules/dashboards/visuals/floorPlan';
import { entriesOf, fieldsOf } from '#/spaces/modules/moduleParts';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { useKeptState } from '#/ui/overlays/keptState';
import { BlockSettingCard } from './BlockSettingCard';
import { DashboardAnalyticsEditor } from './DashboardAnalyticsEditor';
import { DashboardBlockBuilder } from './DashboardBlockBuilder';
import { FloorEditor } from './FloorEditor';
import { removeBlock, restoreDefaults, saveBlock } from './layoutEdits';

export interface SpaceDashboardEditorProps {
  module: SpaceModule;
  layout: DashboardLayout;
  busy: boolean;
  onChange(layout: DashboardLayout): void;
  /** Also closes the editor when the layout has been stored. */
  onSave(layout: DashboardLayout): void;
  onClose(): void;
}

/**
 * `blocks` is worked out once in SpaceDashboardEditor and handed down, so the parts agree on what
 * exists and in which order.
 */
type PartProps = SpaceDashboardEditorProps & { blocks: DashboardBlock[] };

/**
 * Holds no layout of its own. Each part builds a new layout from the `layout` prop and passes it
 * to `onChange`, so the caller has to hand the result back before the next step, or that step
 * starts from the older layout and loses the one before.
 */
export function SpaceDashboardEditor(props: SpaceDashboardEditorProps) {
  const { module, layout, onChange } = props;
  const t = useT();
  // Reads the custom blocks from the edited layout, not from the stored one, so a block that was
  // just built gets its card before anything is saved.
  const blocks = dashboardBlocksWithLayout(module.dashboard, layout);
  return (
    <Stack>
      <Heading size="small">{t('shared.modules.layoutEdit')}</Heading>
      <DashboardAnalyticsEditor {...{ layout, blocks, onChange }} fields={fieldsOf(module)} />
      <Blocks {...props} blocks={blocks} />
      {blocks.map(
        (block) => block.kind === 'floor' && <Rooms key={block.id} {...props} block={block} />,
      )}
      <Actions {...props} blocks={blocks} />
    </Stack>
  );
}

function Blocks({ module, layout, blocks, onChange }: PartProps) {
  const t = useT();
  /** The open builder: for a custom block, or without one for a new block. */
  const [building, setBuilding] = useKeptState<{ existing?: DashboardBlock } | undefined>(
    'block',
    () => undefined,
  );
  // Holds a setting for each block even where `layout.blocks` names only some. The cards change
  // and move entries of this list by index and write the whole list back, so an index here must
  // not be used on `layout.blocks`.
  const settings = dashboardBlockSettings(blocks, layout);
  const own = fieldsOf(module);
  // Only complete formulas are offered to the builder as number fields. They are checked against
  // the module's own fields, so a formula that takes another formula as a side doesn't pass.
  const formulas = layout.calculations?.filter((one) => validDashboardCalculation(one, own)) ?? [];

  // Changes the layout and closes the builder in one step. Removing a block comes through here
  // too, so it also closes a builder that was open for another block.
  function finish(next: DashboardLayout) {
    onChange(next);
    setBuilding(undefined);
  }

  // Made once and placed in one of two spots: in a card of its own for a new block, or inside the
  // card of the custom block being edited.
  const builder = building && (
    <DashboardBlockBuilder
      fields={[...own, ...dashboardCalculationFields(formulas)]}
      existing={building.existing}
      onDone={(block) => finish(saveBlock(layout, block))}
      onCancel={() => setBuilding(undefined)}
    />
  );
  // The limit counts the module's blocks and the custom ones together. It takes away only the
  // button for a new block; custom blocks can still be edited and removed.
  const isFull = blocks.length >= MAX_BLOCKS;
  return (
    <>
      {isFull && <Muted>{t('shared.modules.builderLimit')}</Muted>}
      {!isFull && !building && (
        <Button
          variant="secondary"
          icon="plus"
          label={t('shared.modules.builderOpen')}
          onPress={() => setBuilding({})}
        />
      )}
      {building && !building.existing && <Card nested>{builder}</Card>}
      {settings.map((setting, at) => {
        // Undefined for the module's own blocks, whose cards therefore get neither edit nor
        // remove.
        const custom = layout.custom?.find(({ id }) => id === setting.id);
        return (
          <BlockSettingCard
            key={setting.id}
            title={blocks.find(({ id }) => id === setting.id)?.title ?? ''}
            setting={setting}
            isFirst={at === 0}
            isLast={at === settings.length - 1}
            onChange={(next) => onChange({ ...layout, blocks: settings.with(at, next) })}
            onMove={(step) =>
              onChange({ ...layout, blocks: moveDashboardBlock(settings, at, step) })
            }
            custom={
              custom && {
                // The id of this block decides which card shows the builder, and saveBlock finds
                // the block to replace by it.
                onEdit: () => setBuilding({ existing: custom }),
                // Drops the block's setting and its placed rooms along with the block, so nothing
                // in the layout still points to it.
                onRemove: () => finish(removeBlock(layout, custom.id)),
                builder: building?.existing?.id === custom.id && builder,
              }
            }
          />
        );
      })}
    </>
  );
}

function Rooms({
  module,
  layout,
  block,
  onChange,
}: SpaceDashboardEditorProps & { block: DashboardBlock }) {
  // The memo depends on the rooms alone and not on the whole layout. Moving a block or changing a
  // title keeps this array, so the entries aren't gone through again.
  const placed = layout.rooms;
  const rooms = useMemo(() => {
    const source = { entries: entriesOf(module), fields: fieldsOf(module) };
    return floorVisual({ ...source, block, rooms: placed }).rooms ?? [];
  }, [module, block, placed]);
  // `layout.rooms` holds the rooms of all floor plans in one list. An update replaces the room
  // with the same name and block id and leaves the other plans' rooms alone.
  return (
    <FloorEditor
      title={block.title}
      rooms={rooms}
      update={(room) => onChange({ ...layout, rooms: replaceDashboardRoom(placed ?? [], room) })}
    />
  );
}

function Actions({ module, layout, blocks, busy, onChange, onSave, onClose }: PartProps) {
  const t = useT();
  const fields = fieldsOf(module);
  // An invalid formula stays in the layout so that the owner can correct it, but it blocks saving.
  // Resetting doesn't clear the error, because restoreDefaults keeps the formulas. Without
  // formulas this is undefined, which counts as valid.
  const isInvalid = layout.calculations?.some((one) => !validDashboardCalculation(one, fields));
  return (
    <>
      {isInvalid && <ErrorText>{t('shared.modules.calculationInvalid')}</ErrorText>}
      <ButtonRow>
        <Button
          label={t('shared.modules.layoutSave')}
          disabled={busy || isInvalid}
          onPress={() => onSave(layout)}
        />
        <Button
          variant="secondary"
          label={t('shared.modules.layoutCancel')}
          disabled={busy}
          onPress={onClose}
        />
      </ButtonRow>
      <Button
        size="sm"
        variant="ghost"
        label={t('shared.modules.layoutReset')}
        disabled={busy}
        onPress={() => onChange(restoreDefaults(layout, blocks))}
      />
    </>
  );
}

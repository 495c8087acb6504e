/** The steps that the layout editor takes. Each returns a new layout. */
import type { DashboardBlock, DashboardLayout, SpaceModule } from '#/net/types';
import {
  dashboardBlockSettings,
  dashboardBlocksWithLayout,
} from '#/spaces/modules/dashboards/layout';

/** The saved layout with a setting for every block, and without rooms of former floor plans. */
export function editableLayout({
  dashboard,
  dashboardLayout: saved,
}: SpaceModule): DashboardLayout {
  const blocks = dashboardBlocksWithLayout(dashboard, saved);
  const isFloorPlan = (blockId: string) =>
    blocks.some(({ id, kind }) => id === blockId && kind === 'floor');
  return {
    calculations: saved?.calculations ?? undefined,
    dateField: saved?.dateField || undefined,
    dateGroup: saved?.dateGroup || undefined,
    blocks: dashboardBlockSettings(blocks, saved),
    rooms: (saved?.rooms ?? []).filter(({ blockId }) => isFloorPlan(blockId)),
    custom: saved?.custom ?? [],
  };
}

const roomsWithout = ({ rooms }: DashboardLayout, id: string) =>
  rooms?.filter(({ blockId }) => blockId !== id);

/** Replaces the custom block with the same id, or adds it as the last block. */
export function saveBlock(layout: DashboardLayout, block: DashboardBlock): DashboardLayout {
  const { custom = [], blocks = [] } = layout;
  const at = custom.findIndex(({ id }) => id === block.id);
  return {
    ...layout,
    blocks: at < 0 ? [...blocks, { id: block.id }] : blocks,
    rooms: block.kind === 'floor' ? layout.rooms : roomsWithout(layout, block.id),
    custom: at < 0 ? [...custom, block] : custom.with(at, block),
  };
}

export const removeBlock = (layout: DashboardLayout, blockId: string): DashboardLayout => ({
  ...layout,
  blocks: layout.blocks?.filter(({ id }) => id !== blockId),
  rooms: roomsWithout(layout, blockId),
  custom: layout.custom?.filter(({ id }) => id !== blockId),
});

/** Resets order, titles, visibility and rooms. Custom blocks, formulas and the date source stay. */
export const restoreDefaults = (layout: DashboardLayout, blocks: readonly DashboardBlock[]) => ({
  ...layout,
  blocks: dashboardBlockSettings(blocks),
  rooms: [],
});

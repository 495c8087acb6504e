/** Applies the owner's layout to a module's blocks, and edits the rooms of floor plans. */
import { clamp } from '#/base/clamp';
import type { DashboardBlock, DashboardLayout, DashboardRoom } from '#/net/types';
import type { DashboardBlockSetting } from './types';

type Blocks = readonly DashboardBlock[];

/** The module's own blocks, then the owner's. */
export const dashboardBlocksWithLayout = (template?: Blocks, layout?: DashboardLayout) => [
  ...(template ?? []),
  ...(layout?.custom ?? []),
];

/** One setting for each block, in display order. Blocks that the layout doesn't name come last. */
export function dashboardBlockSettings(
  blocks: Blocks,
  layout?: DashboardLayout,
): DashboardBlockSetting[] {
  const unnamed = new Set(blocks.map(({ id }) => id));
  const named = (layout?.blocks ?? []).filter(({ id }) => unnamed.delete(id));
  return [...named, ...[...unnamed].map((id) => ({ id }))];
}

export function dashboardVisibleBlocks(blocks: Blocks, layout?: DashboardLayout): DashboardBlock[] {
  return dashboardBlockSettings(blocks, layout).flatMap(({ id, title, hidden }) => {
    const block = blocks.find((one) => one.id === id);
    if (!block || hidden) return [];
    return title?.trim() ? { ...block, title } : block;
  });
}

export function moveDashboardBlock(settings: DashboardBlockSetting[], index: number, step: -1 | 1) {
  const [moved, neighbour] = [settings[index], settings[index + step]];
  return moved && neighbour ? settings.with(index, neighbour).with(index + step, moved) : settings;
}

export const roomMeasures = ['x', 'y', 'width', 'height'] as const;
export type RoomBox = Pick<DashboardRoom, (typeof roomMeasures)[number]>;

const wholeWithin = (value: number, min: number, max: number) => clamp(Math.round(value), min, max);

/** The result lies inside the plan, in whole percents. */
export function changeDashboardRoom(room: DashboardRoom, changes: Partial<RoomBox>): DashboardRoom {
  const wanted = { ...room, ...changes };
  const width = wholeWithin(wanted.width, 1, 100);
  const height = wholeWithin(wanted.height, 1, 100);
  const x = wholeWithin(wanted.x, 0, 100 - width);
  const y = wholeWithin(wanted.y, 0, 100 - height);
  return { ...room, x, y, width, height };
}

export const replaceDashboardRoom = (rooms: readonly DashboardRoom[], room: DashboardRoom) => [
  ...rooms.filter(({ name, blockId }) => name !== room.name || blockId !== room.blockId),
  room,
];

/** Named rooms on a square plan, coloured by their status. Positions are percents of the plan. */
import { t } from '#/i18n/t';
import type { DashboardRoom, ModuleEntry } from '#/net/types';
import { approximate } from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardValue } from '#/spaces/modules/dashboards/figures/metrics';
import { findField } from '#/spaces/modules/fields/moduleFields';
import { colorAt, ON_SHAPE } from './colors';
import { namedPlaces } from './namedPlaces';
import { type DashboardVisual, type VisualInput, type VisualShape, visualWidth } from './types';

/**
 * Nothing here formats a number for a locale, so callers needn't supply one.
 */
type FloorInput = Omit<VisualInput, 'locale'>;

/**
 * Turns percents into view box units: 1 percent is 3.2 units, so a room at 50 starts at 160.
 */
const SCALE = visualWidth / 100;
/** Allows for floating-point error in a room that ends exactly at the edge. */
const EDGE = 100.000000001;
/**
 * In percent of the plan, compared with the shorter side of a room.
 */
const SMALLEST_NUMBERED = 7;
const UNKNOWN_STATUS = '#61748e';
/**
 * The background has no `item`, so a tap on it picks nothing. It must stay first among the shapes,
 * or it would cover the rooms.
 */
const PLAN: VisualShape = {
  ...{ kind: 'rect', x: 0, y: 0, width: visualWidth, height: visualWidth },
  fill: '#708cb3',
  opacity: 0.12,
};

/**
 * A start of 95 with size 5.0000000001 fits, while size 6 ends at 101 and doesn't. NaN fails these
 * comparisons, so a room with such a number is rejected as well.
 */
const fitsAxis = (start: number, size: number) =>
  start >= 0 && start < 100 && size > 0 && start + size <= EDGE;

/** The owner's placement counts before the entry's own numbers. */
function roomOf({ block, rooms }: FloorInput, entry: ModuleEntry, name: string): DashboardRoom {
  // Matches the block as well as the name, because `rooms` holds the placements for all floor
  // plans of the dashboard.
  const saved = rooms?.find((room) => room.blockId === block.id && room.name === name);
  // Columns 0 to 3 name the fields for x, y, width and height. `floorVisual` reads the name and
  // status fields from columns 4 and 5.
  const column = (at: number) => approximate(dashboardValue(entry, block.columns?.[at]));
  const box = () => ({ x: column(0), y: column(1), width: column(2), height: column(3) });
  return saved ?? { blockId: block.id, name, ...box() };
}

function roomShapes(room: DashboardRoom, fill: string, number: number): VisualShape[] {
  const [x, y, item] = [room.x * SCALE, room.y * SCALE, room.name];
  // Trims what `EDGE` tolerated, so that no box reaches past the plan: at x 95, a width of
  // 5.0000000001 becomes 5 percent, or 16 units.
  const width = Math.min(room.width, 100 - room.x) * SCALE;
  const height = Math.min(room.height, 100 - room.y) * SCALE;
  const box: VisualShape = { kind: 'rect', x, y, width, height, fill, opacity: 0.84, item };
  // A room too small for a number keeps its box and its row in the list. The numbers of the rooms
  // after it don't shift.
  if (Math.min(room.width, room.height) < SMALLEST_NUMBERED) return [box];
  const middle = { x: x + width / 2, y: y + height / 2 + 4 };
  return [box, { kind: 'label', ...middle, text: String(number), fill: ON_SHAPE, item }];
}

export function floorVisual(input: FloorInput): DashboardVisual {
  const [nameField = '', statusField] = input.block.columns?.slice(4) ?? [];
  const statuses = findField(input.fields, statusField)?.options ?? [];
  // Returning undefined leaves the name free, so a later entry with the same name can still supply
  // the room.
  const { places, skipped } = namedPlaces(input, nameField, (entry, name) => {
    const room = roomOf(input, entry, name);
    if (!fitsAxis(room.x, room.width) || !fitsAxis(room.y, room.height)) return undefined;
    const status = dashboardValue(entry, statusField);
    // A missing status, or one that is no longer an option, gives -1 and so the neutral colour.
    const position = statuses.indexOf(status ?? '');
    return { room, status, fill: position < 0 ? UNKNOWN_STATUS : colorAt(position) };
  });
  // Shapes and values both number the rooms by their index in `places`, so the two must keep the
  // same order.
  return {
    height: visualWidth,
    skipped,
    rooms: places.map(({ room }) => room),
    shapes: [PLAN, ...places.flatMap(({ room, fill }, at) => roomShapes(room, fill, at + 1))],
    values: places.map(({ room: { name }, status, fill }, at) => ({
      id: name,
      label: `${at + 1}. ${name}`,
      value: status ?? t('shared.modules.dashboardUnspecified'),
      color: fill,
      where: [[nameField, name]],
    })),
  };
}

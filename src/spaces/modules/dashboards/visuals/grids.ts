/** Stacked bars and heatmaps: entry counts by two choice fields, in numbered rows. */
import { sumOf } from '#/base/lists';
import { formatDashboardNumber } from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardValue } from '#/spaces/modules/dashboards/figures/metrics';
import { findField } from '#/spaces/modules/fields/moduleFields';
import { colorAt, ON_SHAPE, VISUAL_INK } from './colors';
import { type DashboardVisual, type VisualInput, type VisualShape, visualWidth } from './types';

/** The room for the row numbers. */
export const GRID_LEFT = 24;
const GRID_WIDTH = visualWidth - GRID_LEFT;
/**
 * Leaves 7 units between rows, as a cell is 20 high.
 */
const ROW_STEP = 27;
const CELL_HEIGHT = 20;
const CELL_GAP = 2;
const MARGIN = 6;
const BASELINE = 14;

/**
 * Starts from the options rather than the entries, so rows come out in option order and an option
 * without entries still has a row of zeros. An entry counts only if both of its answers are among
 * the current options.
 */
function countRows({ entries, fields }: VisualInput, rowField: string, seriesField: string) {
  const series = findField(fields, seriesField)?.options ?? [];
  const options = findField(fields, rowField)?.options ?? [];
  const countsByRow = new Map(options.map((option) => [option, series.map(() => 0)]));
  for (const entry of entries) {
    const counts = countsByRow.get(dashboardValue(entry, rowField) ?? '');
    const at = series.indexOf(dashboardValue(entry, seriesField) ?? '');
    if (counts && at >= 0) counts[at] = (counts[at] ?? 0) + 1;
  }
  return { series, rows: [...countsByRow].map(([name, counts]) => ({ name, counts })) };
}

interface Cell {
  item: string;
  x: number;
  y: number;
  width: number;
  count: number;
}

/**
 * A filled cell runs from just above 0.36 to 1, in proportion to the largest count: 1 of 4 gives
 * 0.36 + 0.16 = 0.52. An empty cell drops to 0.12, clearly below the faintest filled one, and its
 * zero takes the muted ink.
 */
function heatmapCell({ item, x, y, width, count }: Cell, most: number): VisualShape[] {
  const opacity = count > 0 ? 0.36 + (0.64 * count) / most : 0.12;
  // With more than 148 series a column is narrower than the gap, and the width would turn
  // negative.
  const box = { x, y, width: Math.max(0, width - CELL_GAP), height: CELL_HEIGHT };
  const middle = { x: x + (width - CELL_GAP) / 2, y: y + BASELINE };
  const ink = count > 0 ? ON_SHAPE : VISUAL_INK.label;
  return [
    { kind: 'rect', ...box, fill: colorAt(0), opacity, item },
    { kind: 'label', ...middle, text: String(count), fill: ink, item },
  ];
}

/**
 * Columns 0 and 1 of the block name the row field and the series field. Both kinds share the
 * counting and the row layout, and differ in which rows they keep and how wide a cell is.
 */
export function gridVisual(input: VisualInput): DashboardVisual {
  const [rowField = '', seriesField = ''] = input.block.columns ?? [];
  const isHeatmap = input.block.kind === 'heatmap';
  const { series, rows: allRows } = countRows(input, rowField, seriesField);
  const filled = allRows.filter(({ counts }) => sumOf(counts) > 0);
  // A heatmap keeps its empty rows for comparison, but when nothing was counted it has no rows at
  // all, like stacked bars.
  const rows = isHeatmap && filled.length > 0 ? allRows : filled;
  // The largest single cell for a heatmap, the largest row total for stacked bars. The 1 keeps the
  // divisor above zero when there are no rows.
  const most = Math.max(1, ...rows.flatMap(({ counts }) => (isHeatmap ? counts : sumOf(counts))));
  const axes = { rows: rows.map(({ name }) => name), series };
  const height = rows.length * ROW_STEP + 2 * MARGIN;
  const { shapes, values }: Pick<DashboardVisual, 'shapes' | 'values'> = { shapes: [], values: [] };

  for (const [row, { name, counts }] of rows.entries()) {
    const y = row * ROW_STEP + MARGIN;
    const text = String(row + 1);
    shapes.push({ kind: 'label', x: 10, y: y + BASELINE, text, fill: VISUAL_INK.label });
    let x = GRID_LEFT;
    for (const [column, option] of series.entries()) {
      const count = counts[column] ?? 0;
      // An empty segment gets no shape and no value. `column` still advances, so the later series
      // keep their colours.
      if (!isHeatmap && count === 0) continue;
      // Links the shapes of a cell to its value. Indexes stay unique even where a row and a series
      // share option names.
      const item = `${row}/${column}`;
      // The fullest bar spans the whole 296 units. If its row has 2 entries, one entry is 148
      // wide, in the other rows too.
      const width = isHeatmap ? GRID_WIDTH / series.length : (count * GRID_WIDTH) / most;
      const fill = colorAt(isHeatmap ? 0 : column);
      if (isHeatmap) shapes.push(...heatmapCell({ item, x, y, width, count }, most));
      else shapes.push({ kind: 'rect', x, y, width, height: CELL_HEIGHT, fill, item });
      x += width;
      values.push({
        id: item,
        label: `${text}. ${name} · ${option}`,
        value: formatDashboardNumber(count, input.locale),
        color: fill,
        where: [
          [rowField, name],
          [seriesField, option],
        ],
      });
    }
  }
  return { height, shapes, values, axes };
}

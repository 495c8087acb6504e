/** Where the cells of a table stand: column widths, merged ranges and long texts. */
import type { DelimitedTable, Row } from '#/model/tables/tableCells';
import { columnWidths, mergeMap } from '#/model/tables/tableView';
import { grownWidth } from '#/preview/columnWidth';
import type { SheetTable } from '#/preview/readers/sheet/workbook';
import { textSpan } from './textSpan';

/** A table of any origin: delimited text, a sheet or records. */
export type ShownTable = DelimitedTable & Partial<SheetTable> & { records?: true };

export interface CellPlace {
  column: number;
  width: number;
  /** It stays at the left edge while the other columns scroll. */
  isSticky: boolean;
  /** Its merged range goes on in the next row. */
  isOpenBelow: boolean;
}

export interface TableGrid {
  width: number;
  /**
   * The cells to draw in a row, without those that a merged range or a long text covers from the
   * left. `index` is the row's place in the table.
   */
  placesOf(row: Row, index: number): CellPlace[];
}

/** What the widths depend on besides the table. */
export interface GridRoom {
  windowWidth: number;
  fontScale: number;
}

const MAX_CHARACTERS = 24;
/** A first column that stayed in place at more than this share would hide the others. */
const MAX_STICKY_SHARE = 0.7;

/** Searching and sorting move the body's rows, so its merged ranges then no longer apply. */
export function tableGrid(table: ShownTable, isRearranged: boolean, room: GridRoom): TableGrid {
  const { rows, merges = [], top = 0 } = table;
  const widths = columnWidths(rows, MAX_CHARACTERS, merges, table.widths).map((characters) =>
    grownWidth(Math.round(7.6 * characters) + 26, room.fontScale),
  );
  const widthOf = (from: number, count: number) =>
    widths.slice(from, from + count).reduce((sum, width) => sum + width, 0);
  const used = isRearranged ? merges.filter(({ row }) => row <= top) : merges;
  const { starts, covered } = mergeMap(used, top);
  const limit = MAX_STICKY_SHARE * room.windowWidth;
  return {
    width: widthOf(0, widths.length),
    placesOf(row, index) {
      const merged = widths.map((_, column) => {
        const key = `${index},${column}`;
        return starts.get(key) ?? covered.get(key);
      });
      const canSpread = table.sheet && index !== top;
      // A title may fill the window; the first cell of a body row should stay in place.
      const textRoom = {
        widths,
        limit: index < top ? room.windowWidth : limit,
        fontScale: room.fontScale,
      };
      let next = 0;
      return widths.flatMap((_, column) => {
        const merge = merged[column];
        if (column < next || (merge && merge.col !== column)) return [];
        const span = canSpread && !merge ? textSpan(row, column, merged, textRoom) : 1;
        next = column + span;
        const width = widthOf(column, merge?.cols ?? span);
        return {
          column,
          width,
          isSticky: column === 0 && (merge?.cols ?? 1) === 1 && width <= limit,
          isOpenBelow: merge !== undefined && index < merge.row + merge.rows - 1,
        };
      });
    },
  };
}

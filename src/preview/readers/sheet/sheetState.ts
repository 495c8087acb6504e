/**
 * What the scan of one sheet collects. It works in sheet coordinates; the table that is shown has
 * no hidden rows or columns, and long gaps between rows are shortened.
 */
import { MAX_TABLE_COLUMNS } from '#/model/tables/tableCells';
import type { StoredCell, WorkbookContext } from './cellText';

export interface OpenCell extends StoredCell {
  /** The sheet column. */
  column: number;
  /** The index of its format. */
  style: number;
}

export interface SheetState {
  book: WorkbookContext;
  rows: string[][];
  /** The sheet row number of each entry of `rows`. */
  rowNumbers: number[];
  /** The length of the longest row. */
  width: number;
  textLength: number;
  cut: boolean;
  /** The table is full, and no further cell is read. */
  isStopped: boolean;
  hiddenRows: Set<number>;
  hiddenColumns: Set<number>;
  hiddenRanges: number;
  /** Table columns by sheet column; fixed by `shownColumns` when the first cell is placed. */
  columns?: Map<number, number>;
  widthRanges: { from: number; to: number; width: number }[];
  mergeRefs: string[];
  hyperlinks: { row: number; column: number; id: string }[];
  filterRow: number;
  frozenRows: number;
  isRightToLeft: boolean;
  /** The row being read. */
  row: { number: number; isHidden: boolean; texts: string[] };
  cell: OpenCell;
  /** The field of `cell` that text is appended to. */
  target?: 'value' | 'formula';
}

export function openCell(column: number, type = 'n', style = 0): OpenCell {
  return { column, type, style, value: '', hasValue: false, formula: '' };
}

export function createSheetState(book: WorkbookContext): SheetState {
  return {
    book,
    rows: [],
    rowNumbers: [],
    width: 0,
    textLength: 0,
    cut: false,
    isStopped: false,
    hiddenRows: new Set(),
    hiddenColumns: new Set(),
    hiddenRanges: 0,
    widthRanges: [],
    mergeRefs: [],
    hyperlinks: [],
    filterRow: 0,
    frozenRows: 0,
    isRightToLeft: false,
    row: { number: 0, isHidden: false, texts: [] },
    cell: openCell(-1),
  };
}

/** The table column of every sheet column that has one, from left to right. */
export function shownColumns(state: SheetState): ReadonlyMap<number, number> {
  if (state.columns) return state.columns;
  state.columns = new Map();
  for (let column = 0; state.columns.size < MAX_TABLE_COLUMNS; column++) {
    if (!state.hiddenColumns.has(column)) state.columns.set(column, state.columns.size);
  }
  return state.columns;
}

/** A row's entry in one of the side tables, created when it is missing. */
export function sideEntry<Value>(
  table: WeakMap<readonly string[], Value[]>,
  row: string[],
): Value[] {
  let entry = table.get(row);
  if (!entry) {
    entry = [];
    table.set(row, entry);
  }
  return entry;
}

/** A sheet's merged cells, column widths and header row, in table coordinates. */
import type { MergedRange } from '#/model/tables/tableCells';
import { areasOf } from './cellReferences';
import { type SheetState, shownColumns } from './sheetState';

const MAX_MERGED_CELLS = 100_000;
const MAX_MERGE_WIDTH = 500;
const MAX_HINTED_HEADER = 12;
const HEADER_CANDIDATES = 8;

const sheetColumns = (state: SheetState) => [...shownColumns(state).keys()].slice(0, state.width);

/** The index of the first entry of an ascending list that is at least `value`. */
function firstAtLeast(list: readonly number[], value: number): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (list[middle]! < value) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Also empties every merged cell but the top left one. */
export function mergesOf(state: SheetState): MergedRange[] {
  const columns = sheetColumns(state);
  const merges: MergedRange[] = [];
  let budget = MAX_MERGED_CELLS;
  for (const { r1, c1, r2, c2 } of state.mergeRefs.flatMap((ref) => areasOf(ref).slice(0, 1))) {
    const row = firstAtLeast(state.rowNumbers, r1);
    const rows = firstAtLeast(state.rowNumbers, r2 + 1) - row;
    const col = firstAtLeast(columns, c1);
    const cols = firstAtLeast(columns, Math.min(c2 + 1, c1 + MAX_MERGE_WIDTH)) - col;
    if (rows < 1 || cols < 1 || rows * cols === 1) continue;
    budget -= rows * cols;
    if (budget < 0) break;
    state.rows.slice(row, row + rows).forEach((texts, index) => {
      texts.fill('', index === 0 ? col + 1 : col, col + cols);
    });
    merges.push({ row, col, rows, cols });
  }
  return merges;
}

export function widthsOf(state: SheetState): (number | undefined)[] {
  return sheetColumns(state).map(
    (column) => state.widthRanges.find(({ from, to }) => column >= from && column <= to)?.width,
  );
}

/** A filter or frozen rows point at the header; otherwise it is the first row that isn't a title. */
export function headerRow({ rows, rowNumbers, filterRow, frozenRows }: SheetState): number {
  const hinted = rowNumbers.lastIndexOf(filterRow || frozenRows);
  if (hinted >= 0 && hinted < MAX_HINTED_HEADER) return hinted;
  const candidates = rows.slice(0, HEADER_CANDIDATES);
  return Math.max(
    0,
    candidates.findIndex((row) => row.filter(Boolean).length > 1),
  );
}

/** What a table on screen does with its rows: search, sort, measure, merge cells and copy. */
import { compareDecimals, readDecimal } from './decimalOrder';
import { cellStyles, type MergedRange, type Row, sortValues, wholeText } from './tableCells';

export interface TableSort {
  column: number;
  desc: boolean;
}

const MIN_WIDTH = 4;
/** A saved column width can't make a column with longer text narrower than this. */
const MIN_SAVED_WIDTH = 14;
const MEASURED_ROWS = 200;

/** The rows below the header, searched and sorted. */
export function viewRows<R extends Row>(
  rows: readonly R[],
  query: string,
  sort?: TableSort,
  header = 0,
): R[] {
  const wanted = query.toLowerCase();
  const holds = (text: string | undefined) => text?.toLowerCase().includes(wanted) ?? false;
  const shown = rows.slice(header + 1).filter((row) => {
    if (wanted) return row.some(holds) || holds(wholeText.get(row));
    return !sort || row.some(Boolean);
  });
  return sort ? sorted(shown, sort) : shown;
}

function sorted<R extends Row>(rows: R[], { column, desc }: TableSort): R[] {
  const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  const decimals = new Map<string, ReturnType<typeof readDecimal>>();
  const decimalOf = (value: number | string) => {
    const text = String(value);
    const decimal = decimals.get(text) ?? readDecimal(text);
    decimals.set(text, decimal);
    return decimal;
  };
  const compare = (a: R, b: R): number => {
    const [x, y] = [sortValues.get(a)?.[column], sortValues.get(b)?.[column]];
    const [textA, textB] = [a[column] ?? '', b[column] ?? ''];
    if (typeof x === 'number' && typeof y === 'number') return x - y;
    if (x !== undefined && y !== undefined) return compareDecimals(decimalOf(x), decimalOf(y));
    if (x !== undefined && textB) return -1;
    if (y !== undefined && textA) return 1;
    return collator.compare(textA, textB);
  };
  return rows.sort((a, b) => (desc ? compare(b, a) : compare(a, b)));
}

/** A tap on a heading: ascending, then descending, then as the table is. */
export function nextSort(sort: TableSort | undefined, column: number): TableSort | undefined {
  if (sort?.column !== column) return { column, desc: false };
  return sort.desc ? undefined : { column, desc: true };
}

const place = (row: number, col: number) => `${row},${col}`;

/** By "row,column": where merged cells begin, and the cells that they cover. */
export function mergeMap(merges: readonly MergedRange[] = [], header = 0) {
  const starts = new Map<string, MergedRange>();
  const covered = new Map<string, MergedRange>();
  for (const merge of merges) {
    // The header is sticky, so no merged range may span both the header and the body.
    const most = merge.row < header ? header - merge.row : merge.row === header ? 1 : merge.rows;
    const range = merge.rows > most ? { ...merge, rows: most } : merge;
    if (range.rows < 2 && range.cols < 2) continue;
    starts.set(place(range.row, range.col), range);
    for (let row = range.row; row < range.row + range.rows; row++) {
      for (let col = range.col; col < range.col + range.cols; col++) {
        if (row !== range.row || col !== range.col) covered.set(place(row, col), range);
      }
    }
  }
  return { starts, covered };
}

/** In characters, one for each column of the longest row. */
export function columnWidths(
  rows: readonly Row[],
  max = 32,
  merges: readonly MergedRange[] = [],
  saved: readonly (number | undefined)[] = [],
): number[] {
  const wide = new Set(
    merges.filter(({ cols }) => cols > 1).map(({ row, col }) => place(row, col)),
  );
  const count = rows.reduce((most, row) => Math.max(most, row.length), 0);
  const widths = new Array<number>(count).fill(MIN_WIDTH);
  rows.slice(0, MEASURED_ROWS).forEach((row, index) => {
    row.forEach((cell, column) => {
      if (wide.size > 0 && wide.has(place(index, column))) return;
      const { size = 1, indent = 0 } = cellStyles.get(row)?.[column] ?? {};
      const width = Math.ceil((cell.length + 1) * size) + 2 * indent;
      widths[column] = Math.min(max, Math.max(widths[column]!, width));
    });
  });
  return widths.map((width, column) => {
    const wanted = saved[column];
    if (wanted === undefined) return width;
    return Math.max(Math.min(max, Math.round(wanted)), Math.min(width, MIN_SAVED_WIDTH), MIN_WIDTH);
  });
}

export const tableText = (rows: readonly Row[]) =>
  rows.map((row) => row.map((cell) => cell.replace(/[\t\n]+/g, ' ')).join('\t')).join('\n');

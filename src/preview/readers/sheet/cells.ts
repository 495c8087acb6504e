/** Places finished cells in their row, and finished rows in the table. */
import {
  cellLinks,
  cellRuns,
  cellStyles,
  MAX_TABLE_ROWS,
  sortValues,
} from '#/model/tables/tableCells';
import { formatColor } from '#/preview/readers/formats/numberFormat';
import { MAX_CELL_TEXT } from '#/preview/readers/office/limits';
import { linkOf } from '#/preview/readers/office/relations';
import { clip, numberOf } from '#/preview/readers/office/values';
import { isoSerial, numberText, storedText } from './cellText';
import { openCell, type SheetState, shownColumns, sideEntry } from './sheetState';
import { MAX_SHEET_TEXT } from './workbook';

const MAX_GAP_ROWS = 10;
const HYPERLINK = /^HYPERLINK\(\s*"([^"]+)"/i;

/**
 * Formats the cell that has just ended and writes it to the current row; `endRow` later moves that
 * row to the table.
 */
export function endCell(state: SheetState): void {
  const { cell, book } = state;
  // Stray end tags must not format the same cell again and again.
  state.cell = openCell(cell.column);
  if (state.row.isHidden || cell.column < 0 || state.hiddenColumns.has(cell.column)) return;
  const format = book.styles.cells[cell.style];
  const isIsoDate = cell.type === 'd' && format?.numbers?.some(({ date }) => date);
  // A date that `isoSerial` can't convert leaves `number` undefined, so the cell shows its text as
  // written.
  const serial = isIsoDate ? isoSerial(cell.value, book) : undefined;
  const number = cell.type === 'n' ? numberOf(cell.value) : serial;
  const whole =
    number === undefined
      ? storedText(cell, book)
      : numberText(number, cell.value, format?.numbers, book);
  const column = shownColumns(state).get(cell.column);
  // Text in a column that isn't shown is lost, so the sheet is marked as cut; an empty cell there
  // loses nothing.
  if (column === undefined && whole) state.cut = true;
  // An empty cell is still kept for its fill.
  if (column === undefined || (!whole && !format?.look?.fill)) return;

  const row = state.row.texts;
  const text = clip(whole, MAX_CELL_TEXT);
  // Fills the places of cells that were left out: a first cell in column 3 gets three empty texts
  // before it.
  while (row.length < column) row.push('');
  row[column] = text;
  state.textLength += text.length;

  // The side tables are looked up by the row array itself, so `endRow` must push this same array
  // and not a copy.
  if (number !== undefined) sideEntry(sortValues, row)[column] = number;
  const color = number !== undefined && format?.numbers && formatColor(format.numbers, number);
  const look = color ? { ...format.look, color } : format?.look;
  if (look) sideEntry(cellStyles, row)[column] = look;
  // Without the check of `cell.value`, an empty value would become index 0 and take the first
  // string's runs.
  const runs = cell.type === 's' && cell.value && book.strings.runs.get(Number(cell.value));
  if (runs) sideEntry(cellRuns, row)[column] = runs;
  const link = cell.formula && linkOf(HYPERLINK.exec(cell.formula)?.[1] ?? '');
  if (link) sideEntry(cellLinks, row)[column] = link;
}

export function endRow(state: SheetState): void {
  const { rows, rowNumbers } = state;
  const { number, texts } = state.row;
  if (texts.length === 0) return;
  // A fresh array keeps a stray end tag from adding the same row twice.
  state.row.texts = [];
  // The header row comes on top of the limit.
  if (rows.length > MAX_TABLE_ROWS || state.textLength > MAX_SHEET_TEXT) {
    state.cut = true;
    state.isStopped = true;
    return;
  }
  state.width = Math.max(state.width, texts.length);
  // With row 5 last and row 30 now, this is max(6, 20) = 20, so rows 20 to 29 are added as empty
  // ones. The first row gets no gap, nor does one whose number doesn't rise.
  const firstGap = Math.max((rowNumbers.at(-1) ?? number) + 1, number - MAX_GAP_ROWS);
  for (let gap = firstGap; gap < number && rows.length < MAX_TABLE_ROWS; gap++) {
    if (state.hiddenRows.has(gap)) continue;
    rows.push([]);
    rowNumbers.push(gap);
  }
  sideEntry(sortValues, texts);
  sideEntry(cellStyles, texts);
  rows.push(texts);
  rowNumbers.push(number);
}

/** Drops the rows at the end that have no text, and makes all rows equally long. */
export function evenRows({ rows, rowNumbers, width }: SheetState): void {
  // Without any text `findLastIndex` gives -1, so the table becomes empty. Rows at the end that
  // hold only fills go too.
  rows.length = rows.findLastIndex((row) => row.some(Boolean)) + 1;
  rowNumbers.length = rows.length;
  for (const row of rows) while (row.length < width) row.push('');
}

/**
 * Cuts a document's table into pieces that share their columns. A row that is too heavy for one
 * piece goes on in further rows without a line between them, as it would on the next page.
 */

import { clamp } from '#/base/clamp';
import { sumOf } from '#/base/lists';
import { PIECE_WEIGHT, rangesOf, textWeight } from '#/preview/listPieces';
import type { DocCell, DocLine, DocTable } from '#/preview/readers/word/blocks';

export interface TablePiece extends DocTable {
  rows: PieceCell[][];
  /** The columns of the whole table, in px on the screen. */
  widths: number[];
  /** The width of the longest word in each column. */
  words: number[];
  /** Whether these rows begin or end their table. */
  first: boolean;
  last: boolean;
}

export interface PieceCell extends DocCell {
  lines: PieceLine[];
}

export interface PieceLine extends DocLine {
  table?: TablePiece;
}

const PIECE_ROWS = 25;
const MEASURED_ROWS = 50;
const CHAR_WIDTH = 7.6;
const CELL_MARGINS = 18;
/** Longer words, such as web addresses, may break. */
const MAX_WORD = 16;
const PICTURE_WEIGHT = 20;
const CHART_WEIGHT = 200;

export function lineWeight({ runs, tabs, picture, table }: DocLine): number {
  if (table) return tableWeight(table);
  if (picture) return picture.chart ? CHART_WEIGHT : PICTURE_WEIGHT;
  return 1 + (tabs?.at.length ?? 0) + sumOf(runs.map(({ text }) => 1 + textWeight(text)));
}

const rowWeight = (row: DocCell[]) =>
  1 + sumOf(row.map(({ lines }) => 1 + sumOf(lines.map(lineWeight))));

export const tableWeight = ({ rows }: DocTable) => 3 + sumOf(rows.map(rowWeight));

export function tablePieces(table: DocTable): TablePiece[] {
  return cutTable(table, PIECE_WEIGHT, PIECE_ROWS);
}

function cutTable(table: DocTable, maxWeight: number, maxRows?: number): TablePiece[] {
  const { widths, words } = columnsOf(table);
  const cutNested = ({ table: nested, ...line }: DocLine): PieceLine[] =>
    nested ? cutTable(nested, maxWeight / 2).map((table) => ({ ...line, table })) : [line];
  const rows = table.rows.flatMap((row) =>
    cutRow(
      row.map((cell) => ({ ...cell, lines: cell.lines.flatMap(cutNested) })),
      maxWeight,
    ),
  );
  return rangesOf(rows.map(rowWeight), maxWeight, maxRows).map(({ from, to }) => ({
    ...table,
    rows: rows.slice(from, to),
    widths,
    words,
    first: from === 0,
    last: to === rows.length,
  }));
}

/** Deals the lines to the cells in turns, so that neighbours stay side by side. */
function cutRow(row: PieceCell[], maxWeight: number): PieceCell[][] {
  if (rowWeight(row) <= maxWeight) return [row];
  const parts: PieceCell[][] = [];
  let room = 0;
  function startPart() {
    room = maxWeight;
    const joined = parts.length > 0 && { merge: 'cont' as const };
    parts.push(row.map((cell) => ({ ...cell, ...joined, valign: undefined, lines: [] })));
  }
  startPart();
  const longest = Math.max(...row.map(({ lines }) => lines.length));
  for (let at = 0; at < longest; at++) {
    row.forEach(({ lines }, column) => {
      const line = lines[at];
      if (!line) return;
      const weight = lineWeight(line);
      if (weight > room && room < maxWeight) startPart();
      parts.at(-1)![column]!.lines.push(line);
      room -= weight;
    });
  }
  return parts;
}

const textOf = ({ mark, runs }: DocLine) =>
  runs.reduce((text, run) => text + run.text, mark ? `${mark} ` : '');

const longestWord = (text: string) =>
  text.split(/\s+/).reduce((most, { length }) => Math.max(most, length), 0);

/** The largest measure of a line in each column, from the cells that don't span several. */
function columnMeasures(rows: DocCell[][], count: number, measure: (text: string) => number) {
  const most = new Array<number>(count).fill(0);
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    let column = 0;
    for (const { span = 1, lines } of row) {
      if (span === 1) {
        most[column] = lines.reduce(
          (longest, line) => Math.max(longest, measure(textOf(line))),
          most[column]!,
        );
      }
      column += span;
    }
  }
  return most;
}

/** In px. The widths are the saved ones when every column has one, otherwise an estimate. */
function columnsOf({ rows, widths }: DocTable): Pick<TablePiece, 'widths' | 'words'> {
  const spanned = rows.map((row) => row.reduce((sum, { span = 1 }) => sum + span, 0));
  const count = Math.max(0, ...spanned);
  const words = columnMeasures(rows, count, longestWord).map(
    (length) => CHAR_WIDTH * Math.min(length, MAX_WORD),
  );
  if (widths && widths.length >= count) {
    // The text shrinks less than the columns, and an amount that breaks reads as another amount.
    const saved = widths.map((width, column) =>
      Math.max(
        clamp(Math.round(width * 0.8), 44, 240),
        Math.ceil(CELL_MARGINS + (words[column] ?? 0)),
      ),
    );
    return { widths: saved, words };
  }
  const estimated = columnMeasures(rows, count, ({ length }) => length).map((length) =>
    Math.min(220, 26 + CHAR_WIDTH * Math.max(4, length)),
  );
  return { widths: estimated, words };
}

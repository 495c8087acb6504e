/**
 * Cuts a document's table into pieces that share their columns. A row that is too heavy for one
 * piece goes on in further rows without a line between them, as it would on the next page.
 */
import { sumOf } from '#/base/lists';
import { PIECE_WEIGHT, rangesOf, textWeight } from '#/preview/listPieces';
import type { DocCell, DocLine, DocTable } from '#/preview/readers/word/blocks';
import { type ColumnNeeds, columnNeeds } from './tableColumns';

export interface TablePiece extends DocTable {
  rows: PieceCell[][];
  /** Of the whole table. */
  columns: ColumnNeeds;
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
  const columns = columnNeeds(table);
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
    columns,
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

/**
 * How wide the columns of a document's table are. The file's widths are made for a sheet of paper,
 * so columns are narrower at first, grow into free room and shrink where the table must fit.
 */
import { clamp } from '#/base/clamp';
import { sumOf } from '#/base/lists';
import { grownWidth } from '#/preview/columnWidth';
import type { DocCell, DocLine, DocTable } from '#/preview/readers/word/blocks';
import { space } from '#/ui/theme/tokens';

/** In px at normal text size, one entry for each column. */
export interface ColumnNeeds {
  /** The longest word. */
  words: number[];
  /** On a phone. */
  usual: number[];
  /** In a wide window: the saved width, or else room for the whole text. */
  most: number[];
}

export interface TableRoom {
  width: number;
  /** The table shrinks into the room where it can. Otherwise it scrolls sideways. */
  isFitted: boolean;
  fontScale: number;
}

const MEASURED_ROWS = 50;
const CHAR_WIDTH = 7.6;
const CELL_MARGINS = 18;
const MAX_ESTIMATE = 220;
/** Longer words, such as web addresses, may break. */
const MAX_WORD = 16;
/** How much wider a word may be than its number of letters suggests. */
const WIDE_LETTERS = 4;
/** A table within a column wants as much room as a text of this length. */
const NESTED_LENGTH = 80;

const textOf = ({ mark, runs }: DocLine) =>
  runs.reduce((text, run) => text + run.text, mark ? `${mark} ` : '');

const longestWord = (line: DocLine) =>
  textOf(line)
    .split(/\s+/)
    .reduce((most, { length }) => Math.max(most, length), 0);

const lengthOf = (line: DocLine) => (line.table ? NESTED_LENGTH : textOf(line).length);

/** The largest measure of a line in each column, from the cells that don't span several. */
function columnMeasures(rows: DocCell[][], count: number, measure: (line: DocLine) => number) {
  const most = new Array<number>(count).fill(0);
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    let column = 0;
    for (const { span = 1, lines } of row) {
      if (span === 1) {
        most[column] = lines.reduce(
          (longest, line) => Math.max(longest, measure(line)),
          most[column]!,
        );
      }
      column += span;
    }
  }
  return most;
}

export function columnNeeds({ rows, widths: saved }: DocTable): ColumnNeeds {
  const spanned = rows.map((row) => row.reduce((sum, { span = 1 }) => sum + span, 0));
  const count = Math.max(0, ...spanned);
  const words = columnMeasures(rows, count, longestWord).map(
    (length) => CHAR_WIDTH * Math.min(length, MAX_WORD),
  );
  if (saved && saved.length >= count) {
    // The text shrinks less than the columns, and an amount that breaks reads as another amount.
    const most = saved.slice(0, count);
    const usual = most.map((width, column) =>
      Math.max(
        clamp(Math.round(width * 0.8), 44, 240),
        Math.ceil(CELL_MARGINS + (words[column] ?? 0)),
      ),
    );
    return { words, usual, most };
  }
  const most = columnMeasures(rows, count, lengthOf).map(
    (length) => 26 + CHAR_WIDTH * Math.max(4, length),
  );
  return { words, usual: most.map((width) => Math.min(MAX_ESTIMATE, width)), most };
}

/** The widths on the screen, and the side margins within the cells. */
export function placeColumns(needs: ColumnNeeds, { width: room, isFitted, fontScale }: TableRoom) {
  const grown = (widths: number[]) => widths.map((width) => grownWidth(width, fontScale));
  const usual = grown(needs.usual);
  if (sumOf(usual) <= room) {
    const most = usual.map((width, column) => Math.max(width, needs.most[column]!));
    return { widths: between(usual, most, room), margin: space.sm };
  }
  if (!isFitted) return { widths: usual, margin: space.sm };
  const margin = space.xs;
  // No column becomes narrower than its longest word; then the table scrolls after all.
  const words = grown(needs.words.map((width) => width + WIDE_LETTERS));
  const least = usual.map((width, column) => Math.min(width, (words[column] ?? 0) + 2 * margin));
  return { widths: between(least, usual, room), margin };
}

/** Shares out the room that `low` leaves, each column getting the same part of its way to `high`. */
function between(low: number[], high: number[], room: number): number[] {
  const share = clamp((room - sumOf(low)) / Math.max(1, sumOf(high) - sumOf(low)), 0, 1);
  return low.map((width, column) => width + (high[column]! - width) * share);
}

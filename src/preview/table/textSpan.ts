/**
 * In a spreadsheet, a text that is longer than its column goes on over the empty cells beside it.
 * Here it does so up to a part of the window and is wrapped there, but not within a word.
 */
import { cellStyles, type Row, sortValues } from '#/model/tables/tableCells';

interface SpanRoom {
  /** The columns on the screen, in px. */
  widths: readonly number[];
  /** Beyond this width, only a word that doesn't fit takes in further cells. */
  limit: number;
  fontScale: number;
}

const CHAR_WIDTH = 7.6;
/** How much wider capital letters are. */
const CAPITAL_EXTRA = 1.2;
const CELL_MARGINS = 20;
/** Longer words, such as web addresses, may break. */
const MAX_WORD = 20;

const widthOf = (text: string) =>
  CHAR_WIDTH * text.length + CAPITAL_EXTRA * text.replace(/\P{Lu}+/gu, '').length;

const widest = (texts: string[]) => texts.reduce((most, text) => Math.max(most, widthOf(text)), 0);

/** How many columns the cell covers. `merged` has an entry for each column in a merged range. */
export function textSpan(
  row: Row,
  column: number,
  merged: readonly unknown[],
  { widths, limit, fontScale }: SpanRoom,
): number {
  const text = row[column];
  const { size = 1, fill } = cellStyles.get(row)?.[column] ?? {};
  function isFree(at: number): boolean {
    const look = cellStyles.get(row)?.[at];
    // A cell in another colour is part of the sheet's design, such as a bar of a time plan.
    const isBlank = !row[at] && !look?.bar && !look?.icon && look?.fill === fill;
    return isBlank && at < widths.length && !merged[at];
  }
  const isNumber = sortValues.get(row)?.[column] !== undefined;
  if (!text || isNumber || !isFree(column + 1)) return 1;
  const needOf = (texts: string[]) => widest(texts) * size * fontScale + CELL_MARGINS;
  const line = needOf(text.split('\n'));
  const word = needOf(text.split(/\s+/).map((part) => part.slice(0, MAX_WORD)));
  let next = column + 1;
  for (let width = widths[column]!; isFree(next); next++) {
    const wider = width + widths[next]!;
    if (width >= (wider <= limit ? line : word)) break;
    width = wider;
  }
  return next - column;
}

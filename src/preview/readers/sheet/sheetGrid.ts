/** The finished table addressed in sheet coordinates, for links, table styles and rules. */

import { type CellStyle, cellLinks, cellStyles, sortValues } from '#/model/tables/tableCells';
import type { ParsedLink } from '#/model/text/links';
import { numberText } from './cellText';
import type { RuleHost } from './rules/applyRules';
import { type SheetState, shownColumns, sideEntry } from './sheetState';
import type { RuleLook } from './styles/readStyles';

export interface SheetGrid extends RuleHost {
  /** With `isUnder`, the fields that the cell already has stay. */
  paint(row: number, column: number, look: RuleLook, isUnder?: boolean): void;
  link(row: number, column: number, link: ParsedLink): void;
}

/**
 * Counted from the area's first column, so a rule on whole rows doesn't visit every column of a
 * wide table.
 */
const MAX_AREA_WIDTH = 200;

/** Nearly every cell has the default font's black, which must not hide a header's white text. */
function laidUnder(look: CellStyle, own?: CellStyle): CellStyle {
  const style = { ...look, ...own };
  if (look.color && own?.color === '#000000') style.color = look.color;
  return style;
}

export function sheetGrid(state: SheetState): SheetGrid {
  const { rowNumbers } = state;
  // Holds the very arrays of `state.rows`, not copies: the side tables for styles, links and sort
  // values are keyed by the array itself, so a row must be changed in place.
  const rows = new Map(rowNumbers.map((number, index) => [number, state.rows[index]!]));
  // Leaves out the columns to the right of the longest row.
  const columns = new Map([...shownColumns(state)].slice(0, state.width));
  return {
    each({ r1, c1, r2, c2 }, visit) {
      const last = Math.min(c2, c1 + MAX_AREA_WIDTH);
      const inside = [...columns.keys()].filter((column) => column >= c1 && column <= last);
      if (inside.length === 0) return;
      // Walks the table's rows rather than the area's, so an area over a million sheet rows costs
      // no more than the table is long. Gaps and hidden rows are passed over.
      for (let index = 0; index < rowNumbers.length; index++) {
        const row = rowNumbers[index]!;
        if (row >= r1 && row <= r2) for (const column of inside) visit(row, column);
      }
    },
    // `numbers` is split off because it changes the cell's text and is no part of its style.
    paint(sheetRow, sheetColumn, { numbers, ...look }, isUnder = false) {
      const row = rows.get(sheetRow);
      const column = columns.get(sheetColumn);
      if (!row || column === undefined) return;
      const number = numbers && sortValues.get(row)?.[column];
      // Rewrites the shown text from the stored number, not from the text already formatted. The
      // type check also lets 0 through.
      if (typeof number === 'number')
        row[column] = numberText(number, String(number), numbers, state.book);
      const styles = sideEntry(cellStyles, row);
      styles[column] = isUnder ? laidUnder(look, styles[column]) : { ...styles[column], ...look };
    },
    value(sheetRow, sheetColumn) {
      // Null marks a hidden cell, while a cell that is merely outside the table counts as blank
      // below.
      if (state.hiddenColumns.has(sheetColumn) || state.hiddenRows.has(sheetRow)) return null;
      const row = rows.get(sheetRow);
      const column = columns.get(sheetColumn);
      if (!row || column === undefined) return { s: '' };
      const n = sortValues.get(row)?.[column];
      return { n: typeof n === 'number' ? n : undefined, s: row[column] ?? '' };
    },
    link(sheetRow, sheetColumn, link) {
      const row = rows.get(sheetRow);
      const column = columns.get(sheetColumn);
      // A cell without text gets no link, as there is nothing to click.
      if (row && column !== undefined && row[column]) sideEntry(cellLinks, row)[column] = link;
    },
  };
}

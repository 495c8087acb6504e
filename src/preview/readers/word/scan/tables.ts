/** Builds tables, up to three deep. The text of a deeper one flows into the cell around it. */
import { MAX_TABLE_COLUMNS } from '#/model/tables/tableCells';
import type { Attributes, ElementRules } from '#/preview/readers/office/scanXml';
import {
  clampOrMin,
  definedFields,
  hexColor,
  integerOf,
  numberOf,
} from '#/preview/readers/office/values';
import {
  type DocCell,
  type DocLine,
  type DocTable,
  MAX_DOC_CELLS,
} from '#/preview/readers/word/blocks';
import { isOn, twipsToPx, valOf } from '#/preview/readers/word/styles/properties';
import {
  drawnEdge,
  EDGE_NAMES,
  type TableStyles,
  tableLookOf,
} from '#/preview/readers/word/styles/tableStyles';
import {
  addBlock,
  addCellLine,
  type OpenCell,
  type OpenRow,
  type OpenTable,
  type ScanState,
} from './state';

/**
 * Turns the start and end tags of table markup into finished table blocks. The open rules fill the
 * innermost table on a stack in the scan state: its current cell, its current row and its own
 * properties. The close rules move the cell into the row, the row into the table, and the table
 * into the cell around it or into the document. Tones from the table style come last, and the
 * limits on depth, columns and cells hold throughout.
 */
const MAX_TABLE_DEPTH = 3;
/** Wider than any page; keeps the sum of the widths a number that a view can use. */
const MAX_COLUMN_WIDTH = 4000;
const WHITE = '#ffffff';

const emptyRow = (): OpenRow => ({ cells: [], columns: 0, isHeader: false });
const emptyCell = (): OpenCell => ({ lines: [], span: 1 });

/** The table that elements belong to; those of one that is nested too deep are dropped. */
export const ownTable = ({ tables, overflow }: ScanState) =>
  overflow.tables > 0 ? undefined : tables.at(-1);

/**
 * Wraps a rule so that it runs only when a table is open and not nested too deep. Stray table
 * elements are thus ignored, and rules need no check of their own.
 */
function inTable(rule: (table: OpenTable, attributes: Attributes, state: ScanState) => void) {
  return (state: ScanState, attributes: Attributes) => {
    const table = ownTable(state);
    if (table) rule(table, attributes, state);
  };
}

/**
 * One edge that counts as drawn is enough: `||=` keeps it when later edges are not drawn. The same
 * edge names serve tables and cells, so `borders` tells which of them is being described.
 */
const takeEdge = inTable((table, attributes, { borders }) => {
  if (borders === 'table') table.lines ||= drawnEdge(valOf(attributes));
  if (borders === 'cell') table.cellLines ||= drawnEdge(valOf(attributes));
});

/**
 * Paragraphs, runs and tables can carry shading too, so the fill counts only within the cell's own
 * properties.
 */
export const shadeCell = inTable(({ cell }, attributes, { inside }) => {
  if (inside.tcPr) cell.fill = hexColor(attributes.get('fill'));
});

/**
 * The closing rules set this back to undefined, so that an edge name met outside both border
 * elements changes nothing.
 */
const setBorders = (borders: ScanState['borders']) => (state: ScanState) => {
  state.borders = borders;
};

export const TABLE_OPENS: ElementRules<ScanState> = {
  ...Object.fromEntries(EDGE_NAMES.map((name) => [name, takeEdge])),
  tblBorders: setBorders('table'),
  tcBorders: setBorders('cell'),
  tbl({ tables, overflow, paragraphs }) {
    // A fourth level is only counted, not pushed. Its closing tag lowers the count again, which
    // keeps the tags of the three real tables paired with their entries on the stack.
    if (tables.length >= MAX_TABLE_DEPTH) overflow.tables++;
    else
      tables.push({
        rows: [],
        row: emptyRow(),
        cell: emptyCell(),
        style: '',
        look: tableLookOf(),
        widths: [],
        paragraphsAround: paragraphs.length,
      });
  },
  tr: inTable((table) => {
    table.row = emptyRow();
  }),
  tc: inTable((table) => {
    table.cell = emptyCell();
  }),
  tblStyle: inTable((table, attributes) => {
    table.style = valOf(attributes);
  }),
  tblLook: inTable((table, attributes) => {
    table.look = tableLookOf(attributes);
  }),
  bidiVisual: inTable((table, attributes) => {
    table.rtl = isOn(attributes);
  }),
  gridCol: inTable(({ widths }, attributes) => {
    // A width of 2880 twips becomes 192 px. A missing one counts as 0 and is skipped.
    const width = Math.min(twipsToPx(numberOf(attributes.get('w')) ?? 0), MAX_COLUMN_WIDTH);
    if (width > 0 && widths.length < MAX_TABLE_COLUMNS) widths.push(width);
  }),
  tblHeader: inTable(({ row }, attributes) => {
    row.isHeader = isOn(attributes);
  }),
  gridSpan: inTable(({ cell }, attributes) => {
    cell.span = clampOrMin(integerOf(valOf(attributes)), 1, MAX_TABLE_COLUMNS);
  }),
  vMerge: inTable(({ cell }, attributes) => {
    // Only "restart" begins a merged cell. An element without a value continues the one above.
    cell.merge = valOf(attributes) === 'restart' ? 'start' : 'cont';
  }),
  vAlign: inTable(({ cell }, attributes, { inside }) => {
    // Sections have a vertical alignment as well, hence the check for cell properties. Top is the
    // default and stays undefined.
    const value = valOf(attributes);
    if (inside.tcPr)
      cell.valign = value === 'center' ? 'middle' : value === 'bottom' ? value : undefined;
  }),
};

const isEmptyLine = ({ runs, mark, picture, table }: DocLine) =>
  runs.length === 0 && !mark && !picture && !table;

export const TABLE_CLOSES: ElementRules<ScanState> = {
  tblBorders: setBorders(undefined),
  tcBorders: setBorders(undefined),
  tbl(state) {
    if (state.overflow.tables > 0) state.overflow.tables--;
    else endTable(state);
  },
  tc: inTable(endCell),
  tr: inTable((table, _, state) => endRow(state, table)),
};

function endCell(table: OpenTable): void {
  const { row, cell } = table;
  // A cell gets no more columns than the row has left: with two left, a span of 5 becomes 2. With
  // none left the span is 0 and the cell is dropped.
  const span = Math.min(cell.span, MAX_TABLE_COLUMNS - row.columns);
  // Stray end tags must not add the same cell twice.
  table.cell = emptyCell();
  if (span === 0) return;
  row.columns += span;
  // Empty lines at the end of the cell are trimmed while those between others stay. If all are
  // empty, the index is -1 and the slice takes nothing.
  row.cells.push({
    lines: cell.lines.slice(0, cell.lines.findLastIndex((line) => !isEmptyLine(line)) + 1),
    span: span > 1 ? span : undefined,
    merge: cell.merge,
    fill: cell.fill === WHITE ? undefined : cell.fill,
    valign: cell.valign,
  });
}

function endRow({ doc }: ScanState, table: OpenTable): void {
  // A row without cells still counts as one, so that empty rows use up the limit too.
  const cells = doc.counts.cells + Math.max(1, table.row.cells.length);
  if (cells > MAX_DOC_CELLS) {
    doc.cut = true;
  } else if (!table.row.isRemoved) {
    doc.counts.cells = cells;
    table.rows.push(table.row);
  }
  // The reset also follows a dropped row. Otherwise `endTable` would find its cells and try to add
  // it again.
  table.row = emptyRow();
}

/**
 * Pops the table first, so that the last entry left on the stack is the table around it. What is
 * still open is then closed from the inside out, the cell before its row, and a table without rows
 * leaves nothing behind.
 */
export function endTable(state: ScanState): void {
  const open = state.tables.pop();
  if (!open) return;
  // Reading may have stopped within a cell, which can hold the whole document.
  if (!open.cell.lines.every(isEmptyLine)) endCell(open);
  if (open.row.cells.length > 0) endRow(state, open);
  if (open.rows.length === 0) return;
  const { tableStyles } = state.doc;
  const table: DocTable = { t: 'table', rows: tonedRows(open, tableStyles) };
  // The style is asked only when the table's own borders left `lines` undefined; a false from the
  // table itself stands.
  if (!(open.lines ?? tableStyles.lines(open.style)) && !open.cellLines) table.plain = true;
  if (open.rtl) table.rtl = true;
  if (open.widths.length > 0) table.widths = open.widths;
  const outer = state.tables.at(-1);
  if (outer) addCellLine(state, outer, { runs: [], table });
  else addBlock(state, table);
}

/** The table style's tones can only be applied now, when the last row and column are known. */
function tonedRows({ rows, style, look }: OpenTable, styles: TableStyles): DocCell[][] {
  const columns = rows.reduce((widest, row) => Math.max(widest, row.columns), 0);
  return rows.map(({ cells, isHeader }, row) => {
    let column = 0;
    return cells.map((cell) => {
      // Tones go by grid column, not by the cell's index: after a first cell that spans 3, the
      // next one is at column 3.
      const tone = styles.cell(style, look, { row, rows: rows.length, column, columns });
      column += cell.span ?? 1;
      return definedFields({
        ...cell,
        fill: cell.fill ?? (tone.fill === WHITE ? undefined : tone.fill),
        color: tone.color,
        bold: tone.bold || isHeader || undefined,
      });
    });
  });
}

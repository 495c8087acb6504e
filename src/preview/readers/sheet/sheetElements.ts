/** What each element of a sheet part does to the state of its scan. */
import { MAX_CELL_TEXT } from '#/preview/readers/office/limits';
import { type Attributes, ruleTable, type XmlHandler } from '#/preview/readers/office/scanXml';
import { integerOf, isTrue, numberOf } from '#/preview/readers/office/values';
import { areasOf, columnOf, SHEET_COLUMNS, SHEET_ROWS } from './cellReferences';
import { endCell, endRow } from './cells';
import { openCell, type SheetState } from './sheetState';

const MAX_HIDDEN_ROWS = 100_000;
const MAX_HIDDEN_COLUMNS = 1000;
const MAX_WIDTH_RANGES = 500;
/** The widest column that the file format allows, in characters. */
const MAX_COLUMN_WIDTH = 255;
const MAX_MERGE_REFS = 2000;
const MAX_HYPERLINKS = 2000;

const OPEN_RULES = ruleTable<SheetState>({
  // A row without a valid number follows the one before it: after row 7 comes 8, and the first is
  // 1, because the state starts at 0.
  row(state, attributes) {
    const given = Number(attributes.get('r'));
    const isValid = Number.isInteger(given) && given >= 1 && given <= SHEET_ROWS;
    const number = isValid ? given : state.row.number + 1;
    const isHidden = isTrue(attributes.get('hidden'));
    // The full set takes no more numbers, but `isHidden` below is still set for the row being
    // read.
    if (isHidden && state.hiddenRows.size < MAX_HIDDEN_ROWS) state.hiddenRows.add(number);
    state.row = { number, isHidden, texts: [] };
    // Column -1 lets a first cell without a reference land in column 0, as `c` adds 1 to the
    // previous column.
    state.cell = openCell(-1);
  },
  c(state, attributes) {
    const reference = attributes.get('r');
    const column = reference ? columnOf(reference) : state.cell.column + 1;
    state.cell = openCell(column, attributes.get('t'), integerOf(attributes.get('s')));
  },
  v(state) {
    // Text that follows is appended to this field of the cell until the next element closes.
    state.target = 'value';
    state.cell.hasValue = true;
  },
  f(state) {
    state.target = 'formula';
  },
  t(state) {
    // In cells of other types a `t` sets no target, so its text is dropped.
    if (state.cell.type === 'inlineStr') state.target = 'value';
  },
  col(state, attributes) {
    // The part counts columns from 1 with both ends included; the state counts from 0. So 2 to 4
    // becomes 1 to 3.
    const from = Math.max(1, integerOf(attributes.get('min'), 1)) - 1;
    const to = Math.min(integerOf(attributes.get('max')), SHEET_COLUMNS) - 1;
    const width = Math.min(numberOf(attributes.get('width')) ?? 0, MAX_COLUMN_WIDTH);
    // Hiding wins over a width given on the same element, as a hidden column has no place in the
    // table.
    if (isTrue(attributes.get('hidden'))) hideColumns(state, from, to);
    else if (width > 0 && state.widthRanges.length < MAX_WIDTH_RANGES)
      state.widthRanges.push({ from, to, width });
  },
  autoFilter(state, attributes) {
    // 0 stands for no filter; `headerRow` then falls back to the frozen rows.
    state.filterRow = areasOf(attributes.get('ref'))[0]?.r1 ?? 0;
  },
  sheetView(state, attributes) {
    state.isRightToLeft = isTrue(attributes.get('rightToLeft'));
  },
  pane(state, attributes) {
    const kind = attributes.get('state');
    // A pane that is merely split says nothing about a header, so its offset is not taken.
    if (kind === 'frozen' || kind === 'frozenSplit')
      state.frozenRows = integerOf(attributes.get('ySplit'));
  },
  mergeCell({ mergeRefs }, attributes) {
    if (mergeRefs.length < MAX_MERGE_REFS) mergeRefs.push(attributes.get('ref') ?? '');
  },
});

function hideColumns(state: SheetState, from: number, to: number): void {
  // Once `state.columns` is set, table columns have been assigned and cells placed by them, so
  // hiding another column would no longer fit the rows already read.
  const { hiddenColumns } = state;
  // Ranges are counted too, or one range repeated throughout the part would take minutes.
  if (state.columns || state.hiddenRanges++ >= MAX_HIDDEN_COLUMNS) return;
  for (let column = from; column <= to && hiddenColumns.size < MAX_HIDDEN_COLUMNS; column++) {
    hiddenColumns.add(column);
  }
}

function takeHyperlink({ hyperlinks }: SheetState, attributes: Attributes): void {
  // The link goes to the top left cell of its first area. Without an `id` there is no relationship
  // to look up, and the element is skipped.
  const [area] = areasOf(attributes.get('ref'));
  const id = attributes.get('id');
  if (area && id && hyperlinks.length < MAX_HYPERLINKS)
    hyperlinks.push({ row: area.r1, column: area.c1, id });
}

/** Links and rules stand after the cells, so they are read even when the table is full. */
export function sheetHandler(state: SheetState, rules: XmlHandler): XmlHandler {
  // The rules' handler gets each event before the stop check. Cells and rows need the check, or
  // they would go on filling a full table.
  return {
    open(name, attributes) {
      rules.open?.(name, attributes);
      if (name === 'hyperlink') takeHyperlink(state, attributes);
      else if (!state.isStopped) OPEN_RULES.get(name)?.(state, attributes);
    },
    text(text) {
      rules.text?.(text);
      const { cell, target } = state;
      // The length is checked before appending, so the last piece may run past the limit but
      // nothing is added after it.
      if (target && cell[target].length <= MAX_CELL_TEXT) cell[target] += text;
    },
    close(name) {
      rules.close?.(name);
      // Cleared before the stop check, so that whitespace between elements isn't added to the
      // cell.
      state.target = undefined;
      if (state.isStopped) return;
      if (name === 'c') endCell(state);
      else if (name === 'row') endRow(state);
    },
  };
}

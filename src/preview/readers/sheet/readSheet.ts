/** Reads one sheet into a table: its cells first, then everything that is laid over them. */
import { MAX_TABLE_COLUMNS, MAX_TABLE_ROWS } from '#/model/tables/tableCells';
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { externalLinks, relatedParts, relations } from '#/preview/readers/office/relations';
import { scanXml } from '#/preview/readers/office/scanXml';
import { accentPalette } from '#/preview/readers/office/theme';
import { definedFields } from '#/preview/readers/office/values';
import { evenRows } from './cells';
import type { WorkbookContext } from './cellText';
import { applyRules } from './rules/applyRules';
import { ruleReader } from './rules/ruleReader';
import { sheetHandler } from './sheetElements';
import { sheetFigures } from './sheetFigures';
import { type SheetGrid, sheetGrid } from './sheetGrid';
import { headerRow, mergesOf, widthsOf } from './sheetLayout';
import { sheetNotes } from './sheetNotes';
import { createSheetState, type SheetState } from './sheetState';
import { MAX_TABLES, type TableRegion, tableLook, tableReader } from './styles/tableLooks';
import type { SheetTable } from './workbook';

/**
 * One budget for all the tables of a sheet: together they may paint as many cells as two full
 * grids, so tables that overlap can't multiply the work.
 */
const MAX_TABLE_VISITS = 2 * MAX_TABLE_ROWS * MAX_TABLE_COLUMNS;

/**
 * A list that holds only undefined entries counts as empty too: widths of [undefined, undefined]
 * are left out, while [20, undefined] stays whole so that its positions still match the columns.
 */
const unlessEmpty = <Item>(list: Item[]) => (list.some(Boolean) ? list : undefined);

/**
 * One scan fills both the state and the rules, and the grid is built from the finished state,
 * since links, tables and rules all write through it. Null means that the part is absent or its
 * scan failed; rules that can't be worked out only set `partial`.
 */
export function readSheet(
  office: OfficePackage,
  path: string,
  book: WorkbookContext,
): SheetTable | null {
  const { theme, dxfs, colorOf } = book.styles;
  const part = office(path);
  const state = createSheetState(book);
  const reader = ruleReader(colorOf);
  if (!part || !scanXml(part.xml, sheetHandler(state, reader))) return null;
  evenRows(state);

  const grid = sheetGrid(state);
  const parts = relatedParts(relations(office, path));
  addHyperlinks(office, path, state, grid);
  // Tables paint before the rules do, so the rules' looks arrive on cells that already have their
  // table look.
  paintTables(office, parts, theme, grid);
  const areRulesApplied = applyRules(reader.rules, dxfs, grid);
  const notes = sheetNotes(office, parts);
  const merges = mergesOf(state);
  const { figures, lost } = sheetFigures(office, parts, accentPalette(theme));
  return definedFields<SheetTable>({
    sheet: true,
    rows: state.rows,
    cut: state.cut || part.cut || book.strings.cut || office.isExhausted(),
    top: headerRow(state) || undefined,
    rtl: state.isRightToLeft || undefined,
    merges: unlessEmpty(merges),
    widths: unlessEmpty(widthsOf(state)),
    notes: unlessEmpty(notes),
    figures: unlessEmpty(figures),
    lost: unlessEmpty(lost),
    partial: areRulesApplied ? undefined : true,
  });
}

function addHyperlinks(
  office: OfficePackage,
  path: string,
  state: SheetState,
  grid: SheetGrid,
): void {
  // Without hyperlinks there is no need to look up the external targets.
  if (state.hyperlinks.length === 0) return;
  const links = externalLinks(office, path);
  for (const { row, column, id } of state.hyperlinks) {
    // An id without an external target is passed over, and its cell stays unlinked.
    const link = links.get(id);
    if (link) grid.link(row, column, link);
  }
}

function paintTables(
  office: OfficePackage,
  parts: string[],
  theme: string[],
  grid: SheetGrid,
): void {
  const tables: TableRegion[] = [];
  for (const path of parts.filter((part) => part.includes('/tables/')).slice(0, MAX_TABLES)) {
    read(office, path, tableReader(tables));
  }
  let visitsLeft = MAX_TABLE_VISITS;
  for (const table of tables) {
    const lookAt = tableLook(table, theme);
    if (!lookAt || visitsLeft <= 0) continue;
    grid.each(table.area, (row, column) => {
      // The count runs on across tables. Once it is used up, the rest of this area is walked
      // without painting, and the check above skips the tables that follow.
      if (visitsLeft-- > 0) grid.paint(row, column, lookAt(row, column), true);
    });
  }
}

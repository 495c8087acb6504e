/**
 * A workbook as the table view shows it. The cells' looks, numbers, runs and links lie in the side
 * tables of `model/tables/tableCells`, so that a sheet is searched and sorted like any other table.
 */
import type { DelimitedTable } from '#/model/tables/tableCells';
import type { ChartModel } from '#/preview/readers/charts/chartModel';

export const MAX_SHEETS = 30;
export const MAX_SHEET_TEXT = 2_000_000;

export interface Workbook {
  /** The names of the visible sheets. */
  names: string[];
  /** The tab colours; present when any sheet has one. */
  colors?: (string | undefined)[];
  /** Reads a sheet, anew on every call. Null when its part is missing or refused. */
  sheet(index: number): SheetTable | null;
}

export interface SheetTable extends DelimitedTable {
  sheet: true;
  figures?: SheetFigure[];
  /** The kinds of figure that are on the sheet but can't be shown, each once. */
  lost?: FigureKind[];
  /** The first column stands at the right. */
  rtl?: true;
  /** Some conditional formatting was not applied. */
  partial?: true;
  notes?: SheetNote[];
}

export type FigureKind = 'chart' | 'picture';

/** A picture (`src`) or a chart. The size is in px. */
export interface SheetFigure {
  /** The cell that it is anchored at, such as "B3". */
  at: string;
  width?: number;
  height?: number;
  src?: string;
  chart?: ChartModel;
}

/** A cell's comment; `mark` is the cell's reference. */
export interface SheetNote {
  mark: string;
  text: string;
}

/**
 * The app's table model: rows of cell texts. Extra data from a file reader (styles, numbers, links)
 * is kept in WeakMaps keyed by the row.
 */
import type { ParsedLink } from '#/model/text/links';

export const MAX_TABLE_ROWS = 5000;
export const MAX_TABLE_COLUMNS = 60;

export type Row = readonly string[];

/** Colours are "#" and six hexadecimal digits. */
export interface CellStyle {
  align?: 'left' | 'center' | 'right';
  valign?: 'top' | 'middle' | 'bottom';
  color?: string;
  fill?: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  /** The drawn edges, of the letters t, r, b and l. */
  border?: string;
  /** `size` is a share of the cell's width. */
  bar?: { size: number; color: string };
  icon?: { char: string; color: string };
  indent?: number;
  /** Relative to normal text. */
  size?: number;
}

export interface CellRun {
  text: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  color?: string;
}

/** By column; most columns have none. */
type ByColumn<T> = (T | undefined)[];

export const cellStyles = new WeakMap<Row, ByColumn<CellStyle>>();
/** A number, or a decimal as text when it has more digits than a number holds. */
export const sortValues = new WeakMap<Row, ByColumn<number | string>>();
export const cellRuns = new WeakMap<Row, ByColumn<CellRun[]>>();
export const cellLinks = new WeakMap<Row, ByColumn<ParsedLink>>();
/** The row's text before anything was cut, for searching. */
export const wholeText = new WeakMap<Row, string>();

/** Part of a table whose cells are drawn as one. */
export interface MergedRange {
  row: number;
  col: number;
  rows: number;
  cols: number;
}

export interface DelimitedTable {
  rows: string[][];
  /** Rows were left out. */
  cut: boolean;
  /** Columns were left out. */
  narrow?: true;
  /** A cell was shortened. */
  clipped?: true;
  /** Index of the header row, 0 when missing. */
  top?: number;
  merges?: MergedRange[];
  /** Saved column widths in characters. */
  widths?: (number | undefined)[];
}

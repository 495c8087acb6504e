/**
 * A word-processing document as the view draws it: a flat list of blocks.
 * Lengths are px of 1/96 inch, colours are "#rrggbb", and fields that aren't set are absent.
 */
import type { ParsedLink } from '#/model/text/links';
import type { ChartModel } from '#/preview/readers/charts/chartModel';

export const MAX_DOC_BLOCKS = 3000;
export const MAX_DOC_TEXT = 300_000;
export const MAX_DOC_CELLS = 5000;
export const MAX_DOC_RUNS = 10_000;
export const MAX_DOC_CELL_LINES = 15_000;

export interface WordDocument {
  blocks: DocBlock[];
  /** Something was left out because of a limit. */
  cut: boolean;
}

export type DocBlock = DocParagraph | DocTable | DocPicture | DocBreak | DocNotes | DocZone;

export interface DocRun {
  text: string;
  b?: boolean;
  i?: boolean;
  u?: boolean;
  /** Struck through. */
  s?: boolean;
  v?: 'sup' | 'sub';
  color?: string;
  /** The background colour. */
  mark?: string;
  /** A factor of the body text's size, from 0.75 to 2.5. */
  size?: number;
  link?: ParsedLink;
  /** The bookmark that the run jumps to. */
  to?: string;
}

export type DocAlign = 'center' | 'right' | 'justify';

export interface TabLayout {
  /** One stop for each tab character, measured from the indent. */
  at: number[];
  /** The text after the last tab ends at its stop instead of beginning there. */
  end?: boolean;
  /** Dots lead to the last stop. */
  dots?: boolean;
  /** The line and its stops begin at the right. */
  rtl?: boolean;
}

/** A paragraph, or one piece of a very long one. */
export interface DocParagraph {
  t: 'p';
  runs: DocRun[];
  /** From 1 to 4. */
  heading?: number;
  align?: DocAlign;
  /** Lines run from right to left. */
  rtl?: boolean;
  /** On the side where the lines begin. */
  indent?: number;
  /** The indent on the other side. */
  right?: number;
  /** The first line's offset from `indent`; negative for a hanging indent. */
  first?: number;
  list?: { level: number; mark: string };
  tabs?: TabLayout;
  before?: number;
  after?: number;
  /** Line spacing as a multiple of single spacing. */
  line?: number;
  /** The names of the bookmarks in the paragraph. */
  anchors?: string[];
}

export interface DocTable {
  t: 'table';
  rows: DocCell[][];
  /** The table draws no lines. */
  plain?: boolean;
  /** The first column stands at the right. */
  rtl?: boolean;
  widths?: number[];
}

export interface DocCell {
  lines: DocLine[];
  span?: number;
  /** "cont" joins the cell to the one above. */
  merge?: 'start' | 'cont';
  fill?: string;
  valign?: 'middle' | 'bottom';
  color?: string;
  bold?: boolean;
}

/** A paragraph in a cell or, without runs, a picture or a nested table. */
export interface DocLine {
  runs: DocRun[];
  /** The list mark. */
  mark?: string;
  align?: DocAlign;
  tabs?: TabLayout;
  picture?: DocPicture;
  table?: DocTable;
}

/** With neither `src` nor `chart` it is a placeholder, for `what` or for an unreadable picture. */
export interface DocPicture {
  t: 'picture';
  src?: string;
  chart?: ChartModel;
  what?: 'chart' | 'diagram' | 'object';
  width?: number;
  height?: number;
  align?: 'center' | 'right';
}

export interface DocBreak {
  t: 'break';
}

export interface DocNote {
  mark: string;
  text: string;
}

/** The footnotes and endnotes, or the comments. */
export interface DocNotes {
  t: 'notes';
  notes: DocNote[];
  comments?: boolean;
}

export interface DocZone {
  t: 'zone';
  zone: 'header' | 'footer';
  blocks: DocBlock[];
}

/** The runs between tab characters: one more column than there are tabs. */
export function splitTabs(runs: readonly DocRun[]): DocRun[][] {
  const columns: DocRun[][] = [[]];
  for (const run of runs) {
    run.text.split('\t').forEach((text, index) => {
      if (index > 0) columns.push([]);
      if (text) columns.at(-1)!.push({ ...run, text });
    });
  }
  return columns;
}
